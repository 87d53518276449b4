import type { FastifyRequest } from 'fastify'
import { truncate } from '#shared/characters'
import { isTooComplex } from './jsonComplexity'
import { fail } from './reply'

const MAX_LIST_LENGTH = 500

/** All fields of the body and the query. For single fields, the functions below are cheaper. */
export const fields = (request: FastifyRequest): Record<string, unknown> => ({
  ...(request.query as object),
  ...namedBody(request),
})

/** Whether the request contains this field, even if it is empty. */
export const isSent = (request: FastifyRequest, name: string): boolean => field(request, name) !== undefined

/** Reads one field without copying the others, of which there may be thousands. */
function field(request: FastifyRequest, name: string): unknown {
  const body = namedBody(request)
  return (Object.hasOwn(body, name) ? body : (request.query as Record<string, unknown>))[name]
}

const namedBody = ({ body }: FastifyRequest): Record<string, unknown> =>
  body && typeof body === 'object' && !Array.isArray(body) ? (body as Record<string, unknown>) : {}

/** A trimmed text, truncated to `max` characters; "" if missing. */
export function text(request: FastifyRequest, name: string, max = 200): string {
  return truncate(rawText(request, name).trim(), max)
}

/** A text exactly as it was sent, such as a password. */
export const rawText = (request: FastifyRequest, name: string): string => plainText(field(request, name))

/** Reads the texts of a form: the fields of `empty`, truncated to `limits`. */
export function readForm<Form extends object>(
  empty: Form,
  sent: unknown,
  limits: Record<keyof Form, number>,
): Form {
  const given = (sent ?? {}) as Record<string, unknown>
  const texts = (Object.keys(empty) as (keyof Form & string)[]).map((name) => {
    const value = given[name]
    return [name, typeof value === 'string' ? truncate(value.trim(), limits[name]) : '']
  })
  return Object.fromEntries(texts) as Form
}

/** A finite number, or `fallback`. */
export function number(request: FastifyRequest, name: string, fallback = 0): number {
  const value = rawText(request, name).trim()
  return value !== '' && Number.isFinite(Number(value)) ? Number(value) : fallback
}

/** A number, or undefined if the request doesn't contain it. */
export const optionalNumber = (request: FastifyRequest, name: string): number | undefined =>
  isSent(request, name) ? number(request, name) : undefined

/** An integer, clamped to `min` and `max`. */
export function integer(
  request: FastifyRequest,
  name: string,
  fallback: number,
  min: number,
  max: number,
): number {
  return Math.min(max, Math.max(min, Math.trunc(number(request, name, fallback))))
}

/** A boolean, sent as 1 or true. */
export const flag = (request: FastifyRequest, name: string): boolean =>
  ['1', 'true'].includes(rawText(request, name).trim())

/** A required id. */
export function id(request: FastifyRequest, name: string): number {
  return optionalId(request, name) || fail(400, '参数错误')
}

/** An id, or 0. */
export const optionalId = (request: FastifyRequest, name: string): number => toId(rawText(request, name))

/** Distinct ids, sent joined by ",", as a JSON list, or (without `name`) as the whole body. */
export function ids(request: FastifyRequest, name?: string, max = MAX_LIST_LENGTH): number[] {
  const value = name ? field(request, name) : request.body
  const list = Array.isArray(value)
    ? value.slice(0, max)
    : plainText(value)
        .replace(/[[\]"\s]/g, '')
        .split(',', max)
  return [...new Set(list.map((item) => toId(plainText(item))).filter(Boolean))]
}

/** An object or list, sent as JSON or as JSON text; undefined if missing. Very long lists are refused. */
export function json(request: FastifyRequest, name: string): unknown {
  const value = parseJson(field(request, name))
  return Array.isArray(value) && value.length > MAX_LIST_LENGTH ? fail(400, '数量过多') : value
}

function parseJson(value: unknown): unknown {
  if (typeof value !== 'string') return value
  if (isTooComplex(value)) return fail(400, '参数格式不正确')
  try {
    return value ? JSON.parse(value) : undefined
  } catch {
    return fail(400, '参数格式不正确')
  }
}

function toId(value: string): number {
  const number = /^\s*\d+\s*$/.test(value) ? Number(value) : 0
  return Number.isSafeInteger(number) ? number : 0
}

/** Converts a value to text. Objects and lists become "": the sender could make their conversion throw. */
export const plainText = (value: unknown): string =>
  ['string', 'number', 'boolean'].includes(typeof value) ? `${value}` : ''

import type { FastifyRequest } from 'fastify'
import { truncate } from '#shared/characters'
import { isTooComplex } from './jsonComplexity'
import { fail } from './reply'

const MAX_LIST_LENGTH = 500

/** Everything that was sent by name, in the body or the query. For single names, the functions below cost less. */
export const fields = (request: FastifyRequest): Record<string, unknown> => ({
  ...(request.query as object),
  ...namedBody(request),
})

/** Whether a form says anything about this. */
export const isSent = (request: FastifyRequest, name: string): boolean => field(request, name) !== undefined

/** Reads one name without copying the others, of which there may be thousands. */
function field(request: FastifyRequest, name: string): unknown {
  const body = namedBody(request)
  return (Object.hasOwn(body, name) ? body : (request.query as Record<string, unknown>))[name]
}

const namedBody = ({ body }: FastifyRequest): Record<string, unknown> =>
  body && typeof body === 'object' && !Array.isArray(body) ? (body as Record<string, unknown>) : {}

/** A text without blanks around it, cut to `max` characters; "" when absent. */
export function text(request: FastifyRequest, name: string, max = 200): string {
  return truncate(rawText(request, name).trim(), max)
}

/** A text exactly as it was sent (a password). */
export const rawText = (request: FastifyRequest, name: string): string => plainText(field(request, name))

/** The texts of a form, under the names that `empty` has, none longer than `limits` allows. */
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

/** A finite number; `fallback` when absent or no number. */
export function number(request: FastifyRequest, name: string, fallback = 0): number {
  const value = rawText(request, name).trim()
  return value !== '' && Number.isFinite(Number(value)) ? Number(value) : fallback
}

/** The same for what need not be sent: undefined when it isn't. */
export const optionalNumber = (request: FastifyRequest, name: string): number | undefined =>
  isSent(request, name) ? number(request, name) : undefined

/** A whole number held between `min` and `max`. */
export function integer(
  request: FastifyRequest,
  name: string,
  fallback: number,
  min: number,
  max: number,
): number {
  return Math.min(max, Math.max(min, Math.trunc(number(request, name, fallback))))
}

/** A flag, sent as 1, true or their texts. */
export const flag = (request: FastifyRequest, name: string): boolean =>
  ['1', 'true'].includes(rawText(request, name).trim())

/** The id that a request is about; refused when missing. */
export function id(request: FastifyRequest, name: string): number {
  return optionalId(request, name) || fail(400, '参数错误')
}

/** An id, or 0. */
export const optionalId = (request: FastifyRequest, name: string): number => toId(rawText(request, name))

/** Several ids: joined by ",", as a JSON list, or (without a name) the body itself. No id comes twice. */
export function ids(request: FastifyRequest, name?: string, max = MAX_LIST_LENGTH): number[] {
  const value = name ? field(request, name) : request.body
  const list = Array.isArray(value)
    ? value.slice(0, max)
    : plainText(value)
        .replace(/[[\]"\s]/g, '')
        .split(',', max)
  return [...new Set(list.map((item) => toId(plainText(item))).filter(Boolean))]
}

/** A record or list, sent as JSON or as JSON text; undefined when absent. Longer lists than people make are refused. */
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

/** Lists and records count as nothing: turning them into text is up to their sender. */
export const plainText = (value: unknown): string =>
  ['string', 'number', 'boolean'].includes(typeof value) ? `${value}` : ''

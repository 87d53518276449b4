import { createHash } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import { fields, flag, isSent, text } from './input'

/** What a form says of itself each time that it is saved, beside its words. */
export interface Save {
  /** A form that got no reply sends the same again. */
  version: string
  /** The names of the saves that it may replace. Apps that don't say so yet send the `id` of what they have. */
  over?: string[]
  id: number
  /** Its author was told that the entry is public. */
  knows: boolean
  /** Of these facts, by the names that are sent, those that it says anything of. An older app doesn't know them all. */
  pickSent: (facts: object) => Record<string, unknown>
  /** Stands for all that it says, apart from the names: to the letter the same for the same. */
  contentHash: string
}

const MAX_VERSIONS_CHARS = 10_000

/** Joined by ",". */
export const readVersions = (request: FastifyRequest, name: string): string[] =>
  text(request, name, MAX_VERSIONS_CHARS).split(',').filter(Boolean)

export const readSave = (request: FastifyRequest, id: number): Save => ({
  id,
  version: text(request, 'clientId', 64),
  over: isSent(request, 'over') ? readVersions(request, 'over') : undefined,
  knows: flag(request, 'knows'),
  pickSent: (facts) => Object.fromEntries(Object.entries(facts).filter(([name]) => isSent(request, name))),
  contentHash: hashFields(request),
})

function hashFields(request: FastifyRequest): string {
  const { clientId: _clientId, over: _over, ...content } = fields(request)
  return createHash('sha256').update(JSON.stringify(content)).digest('base64')
}

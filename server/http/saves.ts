import { createHash } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import { fields, flag, isSent, text } from './input'

/** Metadata of a save, for optimistic concurrency control. */
export interface Save {
  /** Id of this save. A form that got no reply sends the same one again. */
  version: string
  /** Ids of the earlier saves that it may replace. Undefined for older apps, which only send the entry's `id`. */
  over?: string[]
  /** Id of the entry, or 0 for a new one. */
  id: number
  /** Whether the author was told that the entry is public. */
  knows: boolean
  /** Picks the fields that the form contains. Older apps don't know all of them. */
  pickSent: (facts: object) => Record<string, unknown>
  /** Hash of all fields except the save ids. */
  contentHash: string
}

const MAX_SAVE_IDS_CHARS = 10_000

export const readSaveIds = (request: FastifyRequest, name: string): string[] =>
  text(request, name, MAX_SAVE_IDS_CHARS).split(',').filter(Boolean)

export const readSave = (request: FastifyRequest, id: number): Save => ({
  id,
  version: text(request, 'clientId', 64),
  over: isSent(request, 'over') ? readSaveIds(request, 'over') : undefined,
  knows: flag(request, 'knows'),
  pickSent: (facts) => Object.fromEntries(Object.entries(facts).filter(([name]) => isSent(request, name))),
  contentHash: hashFields(request),
})

function hashFields(request: FastifyRequest): string {
  const { clientId: _clientId, over: _over, ...content } = fields(request)
  return createHash('sha256').update(JSON.stringify(content)).digest('base64')
}

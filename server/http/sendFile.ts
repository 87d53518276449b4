import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { Readable } from 'node:stream'
import type { FastifyReply, FastifyRequest } from 'fastify'

/** Sends a file, or the part that the request asks for (players seek that way). */
export async function sendFile(
  request: FastifyRequest,
  reply: FastifyReply,
  path: string,
  headers: Record<string, string>,
): Promise<FastifyReply> {
  const { size, mtimeMs } = await stat(path)
  const range = readRange(request.headers.range, size)
  const etag = `"${size}-${Math.trunc(mtimeMs)}"`
  reply.headers({ 'accept-ranges': 'bytes', 'x-content-type-options': 'nosniff', etag, ...headers })
  if (request.headers['if-none-match'] === etag) return reply.code(304).send()

  const read = (part = {}) => (request.method === 'HEAD' ? Readable.from([]) : createReadStream(path, part))
  if (!range) return reply.header('content-length', size).send(read())
  if (range.start > range.end) return reply.code(416).header('content-range', `bytes */${size}`).send()
  return reply
    .code(206)
    .header('content-range', `bytes ${range.start}-${range.end}/${size}`)
    .header('content-length', range.end - range.start + 1)
    .send(read(range))
}

/** "bytes=0-99", "bytes=100-" or "bytes=-100"; anything else asks for the whole file. */
function readRange(header: string | undefined, size: number): { start: number; end: number } | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  if (!first && !last) return null
  if (!first) return { start: Math.max(0, size - Number(last)), end: size - 1 }
  return { start: Number(first), end: last ? Math.min(Number(last), size - 1) : size - 1 }
}

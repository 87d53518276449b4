import { createReadStream } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import type { FastifyReply, FastifyRequest } from 'fastify'
import { compress, type Encoding, encodingFor } from './compression'

/** Sends a file, or the part that the request asks for (players seek that way). */
export async function sendFile(
  request: FastifyRequest,
  reply: FastifyReply,
  path: string,
  headers: Record<string, string>,
): Promise<FastifyReply> {
  const found = await stat(path).catch(() => undefined)
  if (!found) {
    reply.callNotFound()
    return reply
  }

  const { size, mtimeMs } = found
  const etag = `"${size}-${Math.trunc(mtimeMs)}"`
  const range = readRange(request, size, etag)
  reply.headers({ 'accept-ranges': 'bytes', etag, ...headers })
  if (request.headers['if-none-match'] === etag) return reply.code(304).send()

  if (!range) return reply.header('content-length', size).send(createReadStream(path))
  if (range.start > range.end) return reply.code(416).header('content-range', `bytes */${size}`).send()
  return reply
    .code(206)
    .header('content-range', `bytes ${range.start}-${range.end}/${size}`)
    .header('content-length', range.end - range.start + 1)
    .send(createReadStream(path, range))
}

/** "bytes=0-99", "bytes=100-" or "bytes=-100"; anything else asks for the whole file, and so does an older one's rest. */
function readRange(
  { headers }: FastifyRequest,
  size: number,
  etag: string,
): { start: number; end: number } | null {
  const known = headers['if-range']
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(headers.range ?? '') ?? []
  if ((!first && !last) || (known && known !== etag)) return null
  if (!first) return { start: Math.max(0, size - Number(last)), end: size - 1 }
  return { start: Number(first), end: last ? Math.min(Number(last), size - 1) : size - 1 }
}

/** More makes the app 1 % shorter, and the first visitor wait for 40 times the work. */
const EFFORT = 6

interface Compressed {
  etag: string
  data: Promise<Buffer>
}

/** By path and encoding. */
const compressed = new Map<string, Compressed>()

/**
 * The same for a text, which travels compressed where the client reads that. Only for files that are few: each
 * stays in memory in its short form.
 */
export async function sendCompressed(
  request: FastifyRequest,
  reply: FastifyReply,
  path: string,
  headers: Record<string, string>,
): Promise<FastifyReply> {
  reply.header('vary', 'accept-encoding')
  const encoding = encodingFor(request)
  if (!encoding || request.headers.range) return sendFile(request, reply, path, headers)

  const { etag, data } = await shortForm(path, encoding)
  reply.headers({ etag, ...headers })
  if (request.headers['if-none-match'] === etag) return reply.code(304).send()
  return reply.header('content-encoding', encoding).send(await data)
}

async function shortForm(path: string, encoding: Encoding): Promise<Compressed> {
  const { size, mtimeMs } = await stat(path)
  const etag = `"${size}-${Math.trunc(mtimeMs)}-${encoding}"`
  const key = `${encoding} ${path}`
  const known = compressed.get(key)
  if (known?.etag === etag) return known

  const made = { etag, data: readFile(path).then((text) => compress(text, encoding, EFFORT)) }
  made.data.catch(() => compressed.delete(key)) // the next request tries again
  compressed.set(key, made)
  return made
}

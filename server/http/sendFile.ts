import { createReadStream } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import type { FastifyReply, FastifyRequest } from 'fastify'
import { compress, type Encoding, encodingFor } from './compression'

/** Sends a file with ETag, or the requested range of it, which players need for seeking. */
export async function sendFile(
  request: FastifyRequest,
  reply: FastifyReply,
  path: string,
  headers: Record<string, string>,
): Promise<FastifyReply> {
  const stats = await stat(path).catch(() => undefined)
  if (!stats) {
    reply.callNotFound()
    return reply
  }

  const { size, mtimeMs } = stats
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

/** Parses "bytes=0-99", "bytes=100-" or "bytes=-100". Null: the whole file, also if `If-Range` names an old version. */
function readRange(
  { headers }: FastifyRequest,
  size: number,
  etag: string,
): { start: number; end: number } | null {
  const ifRange = headers['if-range']
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(headers.range ?? '') ?? []
  if ((!first && !last) || (ifRange && ifRange !== etag)) return null
  if (!first) return { start: Math.max(0, size - Number(last)), end: size - 1 }
  return { start: Number(first), end: last ? Math.min(Number(last), size - 1) : size - 1 }
}

/** Level 9 would make the app only 1 % smaller, but take about three times as long to compress. */
const COMPRESSION_LEVEL = 6

interface CompressedFile {
  etag: string
  data: Promise<Buffer>
}

const compressedFiles = new Map<string, CompressedFile>()

/** Sends a file, compressed if the client accepts it. Only for a few files, since compressed ones stay in memory. */
export async function sendCompressed(
  request: FastifyRequest,
  reply: FastifyReply,
  path: string,
  headers: Record<string, string>,
): Promise<FastifyReply> {
  reply.header('vary', 'accept-encoding')
  const encoding = encodingFor(request)
  if (!encoding || request.headers.range) return sendFile(request, reply, path, headers)

  const { etag, data } = await compressFile(path, encoding)
  reply.headers({ etag, ...headers })
  if (request.headers['if-none-match'] === etag) return reply.code(304).send()
  return reply.header('content-encoding', encoding).send(await data)
}

async function compressFile(path: string, encoding: Encoding): Promise<CompressedFile> {
  const { size, mtimeMs } = await stat(path)
  const etag = `"${size}-${Math.trunc(mtimeMs)}-${encoding}"`
  const key = `${encoding} ${path}`
  const cached = compressedFiles.get(key)
  if (cached?.etag === etag) return cached

  const file = { etag, data: readFile(path).then((text) => compress(text, encoding, COMPRESSION_LEVEL)) }
  file.data.catch(() => compressedFiles.delete(key)) // the next request tries again
  compressedFiles.set(key, file)
  return file
}

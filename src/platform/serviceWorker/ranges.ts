/** Parses a Range header for a body of `size` bytes; null if it lies outside the body. */
export function byteRange(header: string, size: number): { first: number; last: number } | null {
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(header) ?? []
  if (!from && !to) return { first: 0, last: size - 1 } // several or invalid ranges: sends everything

  const first = from ? Number(from) : Math.max(0, size - Number(to))
  const last = from && to ? Math.min(Number(to), size - 1) : size - 1
  return first <= last ? { first, last } : null
}

/** Answers range requests, which players need for seeking. */
export async function answerRange(request: Request, whole: Response): Promise<Response> {
  const rangeHeader = request.headers.get('range')
  if (!rangeHeader) return whole

  const headers = new Headers(whole.headers)
  // A response that was sent compressed is cached decompressed, but keeps the headers of the compressed one.
  const size = headers.has('content-encoding') ? 0 : Number(headers.get('content-length'))
  headers.delete('content-encoding')
  // Usually a player's first request. The body is streamed from the disk, however long the video is.
  if (rangeHeader === 'bytes=0-' && size) {
    headers.set('content-range', `bytes 0-${size - 1}/${size}`)
    return new Response(whole.body, { status: 206, headers })
  }

  const data = await whole.blob()
  const range = byteRange(rangeHeader, data.size)
  if (!range) {
    headers.set('content-range', `bytes */${data.size}`)
    headers.delete('content-length')
    return new Response(null, { status: 416, headers })
  }
  const { first, last } = range
  headers.set('content-range', `bytes ${first}-${last}/${data.size}`)
  headers.set('content-length', String(last - first + 1))
  return new Response(data.slice(first, last + 1, data.type), { status: 206, headers })
}

/** First and last byte that a Range header asks of `size` bytes; null when it asks for none of them. */
export function byteRange(header: string, size: number): { first: number; last: number } | null {
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(header) ?? []
  if (!from && !to) return { first: 0, last: size - 1 } // several ranges, or nonsense: the whole

  const first = from ? Number(from) : Math.max(0, size - Number(to))
  const last = from && to ? Math.min(Number(to), size - 1) : size - 1
  return first <= last ? { first, last } : null
}

/** `whole`, or the part of it that the request's Range header wants: players cannot seek without. */
export async function answerRange(request: Request, whole: Response): Promise<Response> {
  const rangeHeader = request.headers.get('range')
  if (!rangeHeader) return whole

  const headers = new Headers(whole.headers)
  // A text that came compressed is kept at its full length, under the headers of the short form.
  const size = headers.has('content-encoding') ? 0 : Number(headers.get('content-length'))
  headers.delete('content-encoding')
  // The usual first request of a player: the browser takes it straight from the disk, however long the film.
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

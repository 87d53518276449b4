import { fileApi } from '@/api/file'
import { smallerCopy } from '@/platform/media'

/** Photo of a document. `path` is the displayed file, `src` its name on the server, empty until it is uploaded. */
export interface DocumentPhoto {
  path: string
  src: string
}

export const noPhoto = (): DocumentPhoto => ({ path: '', src: '' })

/** Uploads a private photo, and resolves to its name on the server. */
export async function uploadDocument(path: string): Promise<string> {
  const copy = await smallerCopy(path).catch(() => path)
  const { data } = await fileApi.uploadDocument(copy)
  const src: unknown = data?.src || data?.url || data
  if (!src || typeof src !== 'string') throw new Error('no path in the reply')
  return src
}

import { fileApi } from '@/api/file'
import { smallerCopy } from '@/platform/media'

/** A photo of a document: where the phone shows it from, and its name on the server, "" until it is there. */
export interface DocumentPhoto {
  path: string
  src: string
}

export const noPhoto = (): DocumentPhoto => ({ path: '', src: '' })

/** Uploads a photo that nobody else gets, and resolves with its name on the server. */
export async function uploadDocument(path: string): Promise<string> {
  const copy = await smallerCopy(path).catch(() => path)
  const { data } = await fileApi.uploadDocument(copy)
  const src: unknown = data?.src || data?.url || data
  if (!src || typeof src !== 'string') throw new Error('no path in the reply')
  return src
}

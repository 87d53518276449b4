import { fileApi } from '@/api/file'
import { smallerCopy } from '@/platform/media'
import { stripStaticHost } from './mediaUrl'

/** Uploads a picture, made smaller first, and resolves with the key that records keep of it. */
export async function uploadPicture(path: string, tries = 1): Promise<string> {
  return upload(await smallerCopy(path).catch(() => path), tries)
}

async function upload(path: string, tries: number): Promise<string> {
  try {
    const { data } = await fileApi.uploadImage(path)
    const uploaded = data?.src || data?.url
    if (!uploaded) throw new Error('no path in the reply')
    return stripStaticHost(uploaded)
  } catch (error) {
    if (tries <= 1) throw error
    return upload(path, tries - 1)
  }
}

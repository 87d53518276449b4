import { http } from '@/utils/request'

export interface UploadedFile {
  /** The file key, to be saved in records. */
  url: string
  src?: string
  signedUrl: string
}

function upload(type: string, fields = {}) {
  return (path: string) => http.upload<UploadedFile>('/open/file/upload', path, 'file', { type, ...fields })
}

/** Uploads one local file through the API server. */
export const fileApi = {
  uploadImage: upload('image', { direct: '1' }), // `direct`: not a sticker, so it is deleted once it is unused
  /** A sticker that only this phone knows: the server keeps it. */
  uploadSticker: upload('image'),
  /** A photo of a document, such as an ID card, for its owner and reviewers only. */
  uploadDocument: upload('image', { private: '1' }),
  uploadAudio: upload('audio'),
  uploadVideo: upload('video'),
  uploadFile: upload('file'),
}

import { http } from '@/utils/request'

export interface UploadedFile {
  /** The object key, which records keep. */
  url: string
  src?: string
  /** An address that shows the file. */
  signedUrl: string
}

function upload(type: string, fields = {}) {
  return (path: string) => http.upload<UploadedFile>('/open/file/upload', path, 'file', { type, ...fields })
}

/** Uploads of one local file through the backend. */
export const fileApi = {
  uploadImage: upload('image'),
  /** A photo for nobody but its owner and the server's reviewers. */
  uploadDocument: upload('image', { private: '1' }),
  uploadAudio: upload('audio'),
  uploadVideo: upload('video'),
  uploadFile: upload('file'),
}

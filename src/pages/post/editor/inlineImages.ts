import { logger } from '@/utils/logger'
import { resolveMediaUrl } from '@/utils/media/mediaUrl'
import { uploadPicture } from '@/utils/media/uploadPictures'
import { isLoginMissing } from '@/utils/request/showFailure'
import { IMG_TAG, pickImageSrc } from '@/utils/text/htmlImages'

const LOCAL_URL = /^(blob:|data:|_doc\/)/i

const localImages = (html: string): string[] => [
  ...new Set((html.match(IMG_TAG) ?? []).map(pickImageSrc).filter((src) => LOCAL_URL.test(src))),
]

/**
 * Uploads the local images of a text, and returns the HTML with their new URLs. If some fail, calls `onFailed`
 * for each, and rejects with a message for the user.
 */
export async function uploadInlineImages(html: string, onFailed: (path: string) => void): Promise<string> {
  let failed = 0
  let uploadedHtml = html
  for (const path of localImages(html)) {
    try {
      const url = resolveMediaUrl(await uploadPicture(path))
      uploadedHtml = uploadedHtml.replaceAll(path, url)
    } catch (error) {
      if (isLoginMissing(error)) throw error
      logger.error('[content-editor] 正文图片上传失败', error)
      failed += 1
      onFailed(path)
    }
  }
  if (failed) throw new Error(`${failed} 张图片上传失败，请删除后重新添加`)
  return uploadedHtml
}

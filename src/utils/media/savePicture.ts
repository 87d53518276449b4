/*
 * Downloads a picture behind a loading indicator, saves it to the album and shows a toast for the
 * outcome, unless the user cancels.
 */
import * as dialogs from '@/platform/dialogs'
import * as media from '@/platform/media'
import * as network from '@/platform/network'

const HTTP_OK = 200

/** Saves a picture for the user, and tells how that went. */
export async function savePicture(url: string): Promise<void> {
  dialogs.showLoading('保存中...')
  // A rejection becomes null, so the indicator is hidden in either case, and one status check
  // covers both a missing reply and a bad one.
  const file = await network.download({ url }).catch(() => null)
  dialogs.hideLoading()
  if (file?.status !== HTTP_OK) return dialogs.toast('下载图片失败')

  try {
    const place = await media.saveToAlbum(file.path, 'image')
    dialogs.toast(place === 'album' ? '操作成功，已保存至相册' : '已保存到「下载」目录')
  } catch (error) {
    if (!/cancel/.test((error as Error).message)) dialogs.toast('保存失败')
  }
}

import * as dialogs from '@/platform/dialogs'
import { PlatformError } from '@/platform/errors'
import * as media from '@/platform/media'
import * as network from '@/platform/network'
import { showMissingPermission } from './missingPermission'

const HTTP_OK = 200

const PERMISSION_TEXTS = {
  image: '需要您授权保存图片到相册',
  video: '需要相册权限才能保存视频，请在设置中开启相册权限',
}

/** Downloads a picture, saves it to the album, and tells the user whether that worked. */
export async function savePicture(url: string): Promise<void> {
  const path = await fetchFile(url, '保存中...', '下载图片失败')
  if (path) await save(path, 'image', '操作成功，已保存至相册')
}

/** Downloads a video unless `copy` is its local file, saves it to the album, and tells the user whether that worked. */
export async function saveVideoFile(url: string, copy = ''): Promise<void> {
  const path = copy || (await fetchFile(url, '下载中...', '下载失败'))
  if (path) await save(path, 'video', '已保存至相册')
}

async function fetchFile(url: string, loading: string, failure: string): Promise<string> {
  dialogs.showLoading(loading, { mask: true })
  const file = await network.download({ url }).catch(() => null)
  dialogs.hideLoading()
  if (file?.status === HTTP_OK) return file.path

  dialogs.toast(failure)
  return ''
}

/** Saves a local picture, such as a poster that the app has drawn. */
export function saveImageToAlbum(path: string, failure = '保存失败'): Promise<void> {
  return save(path, 'image', '保存成功', failure)
}

async function save(
  path: string,
  kind: 'image' | 'video',
  done: string,
  failure = '保存失败',
): Promise<void> {
  try {
    const place = await saveByTap(path, kind)
    dialogs.toast(place === 'album' ? done : '已保存到「下载」目录')
  } catch (error) {
    const { message } = error as Error
    if (/auth deny|authorize/.test(message)) await showMissingPermission(PERMISSION_TEXTS[kind])
    else if (!/cancel/.test(message)) dialogs.toast(failure)
  }
}

/** On iPhones, saving requires a recent tap. After a long download, a dialog asks for a new one. */
async function saveByTap(path: string, kind: 'image' | 'video'): Promise<'album' | 'downloads'> {
  try {
    return await media.saveToAlbum(path, kind)
  } catch (error) {
    if (!/no tap$/.test((error as Error).message)) throw error

    const content = kind === 'image' ? '图片已准备好' : '视频已准备好'
    const { confirmed } = await dialogs.modal({ content, confirmText: '保存' })
    if (!confirmed) throw new PlatformError('saveToAlbum', 'cancel')
    return media.saveToAlbum(path, kind)
  }
}

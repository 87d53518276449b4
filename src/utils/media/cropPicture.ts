import * as dialogs from '@/platform/dialogs'
import { imageInfo } from '@/platform/media'
import * as navigation from '@/platform/navigation'
import { withTimeout } from '@/utils/withTimeout'
import { resolveMediaUrl } from './mediaUrl'

/** Delay before the loading indicator appears, and timeout of the download. */
const [LOADING_DELAY_MS, LOAD_TIMEOUT_MS] = [300, 15_000]

/** Payload of the crop page's event "imageCropped". */
export interface ImageCroppedPayload {
  item: { editedPath?: string }
}

/** Opens the crop page for a picture. `onCropped` is only called if the user crops it. */
export async function cropPicture(picture: string, onCropped: (path: string) => void): Promise<void> {
  const from = navigation.pages().at(-1)
  const path = await load(picture)
  if (from !== navigation.pages().at(-1)) return // the user has left the page
  if (!path) return dialogs.toast('图片下载失败，请检查网络')

  const url = navigation.pageUrl('/pages/post/post_lord3', { images: pictureQuery([path]) })
  const imageCropped = ({ item }: ImageCroppedPayload): void => {
    if (item.editedPath) onCropped(item.editedPath)
  }
  try {
    await navigation.push(url, { events: { imageCropped } })
  } catch {
    dialogs.toast('打开编辑页失败')
  }
}

/** Path of a local copy; empty if it can't be downloaded. */
async function load(picture: string): Promise<string> {
  const loading = imageInfo(resolveMediaUrl(picture)).then(
    ({ path }) => path,
    () => '',
  )
  const path = await withTimeout(loading, LOADING_DELAY_MS, undefined)
  if (path !== undefined) return path

  const hideWaiting = dialogs.showLoadingIfIdle()
  try {
    return await withTimeout(loading, LOAD_TIMEOUT_MS, '')
  } finally {
    hideWaiting()
  }
}

/** Picture paths in a query parameter that contains items of the album picker or the result of `pictureQuery`. */
export function picturesIn(query: string | undefined): string[] {
  try {
    const items = JSON.parse(query ?? '[]') as { path?: string; thumb?: string; src?: string }[]
    return items.map(({ path, thumb, src }) => path || thumb || src || '').filter(Boolean)
  } catch {
    return []
  }
}

export const pictureQuery = (pictures: string[]): string => JSON.stringify(pictures.map((path) => ({ path })))

import * as dialogs from '@/platform/dialogs'
import { imageInfo } from '@/platform/media'
import * as navigation from '@/platform/navigation'
import { withTimeout } from '@/utils/withTimeout'
import { resolveMediaUrl } from './mediaUrl'

/** After the first the user reads that it takes time, after the second that it has failed. */
const [LOADING_DELAY_MS, LOAD_TIMEOUT_MS] = [300, 15_000]

/** What the page that cuts hands back. */
export interface ImageCroppedPayload {
  item: { editedPath?: string }
}

/** Lets the user cut a picture, if it can be seen. Nothing is told when it stays as it is. */
export async function cropPicture(picture: string, onCropped: (path: string) => void): Promise<void> {
  const from = navigation.pages().at(-1)
  const path = await load(picture)
  if (from !== navigation.pages().at(-1)) return // who has gone elsewhere meanwhile stays there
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

/** Where it lies on the device; "" when it doesn't come. */
async function load(picture: string): Promise<string> {
  const loading = imageInfo(resolveMediaUrl(picture)).then(
    ({ path }) => path,
    () => '',
  )
  const path = await withTimeout(loading, LOADING_DELAY_MS, undefined)
  if (path !== undefined) return path

  const hideWaiting = dialogs.showWaiting()
  try {
    return await withTimeout(loading, LOAD_TIMEOUT_MS, '')
  } finally {
    hideWaiting()
  }
}

/** The pictures that a page is opened with: records of the album, or of a page like it. */
export function picturesIn(query: string | undefined): string[] {
  try {
    const items = JSON.parse(query ?? '[]') as { path?: string; thumb?: string; src?: string }[]
    return items.map(({ path, thumb, src }) => path || thumb || src || '').filter(Boolean)
  } catch {
    return []
  }
}

/** The same the other way round. */
export const pictureQuery = (pictures: string[]): string => JSON.stringify(pictures.map((path) => ({ path })))

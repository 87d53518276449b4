import * as dialogs from '@/platform/dialogs'
import * as navigation from '@/platform/navigation'

/** What the page that cuts hands back. */
export interface CropResult {
  item: { editedPath?: string }
}

/** Lets the user cut a picture. Nothing is told when it stays as it is. */
export async function cropPicture(picture: string, onCropped: (path: string) => void): Promise<void> {
  const url = navigation.pageUrl('/pages/post/post_lord3', { images: JSON.stringify([{ path: picture }]) })
  const imageCropped = ({ item }: CropResult): void => {
    if (item.editedPath) onCropped(item.editedPath)
  }
  try {
    await navigation.push(url, { events: { imageCropped } })
  } catch {
    dialogs.toast('打开编辑页失败')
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

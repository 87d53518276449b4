import type { AlbumItem } from '@/components/album/AlbumPicker.vue'
import { pageUrl } from '@/platform/navigation'
import { openPage } from '@/utils/page/open'

/** Opens the form for a new post with the picked photos or video. */
export async function openPublishForm(items: Partial<AlbumItem>[]): Promise<void> {
  const [first] = items
  if (first?.type === 'video')
    await openPage(pageUrl('/pages/post/post_video4', { video: JSON.stringify(first) }))
  else if (first) await openPage(pageUrl('/pages/post/post_lord4', { images: JSON.stringify(items) }))
}

import { homeApi } from '@/api/home'
import type { Id, PostDetail } from '@/api/records'
import * as device from '@/platform/device'
import * as events from '@/platform/events'
import { pageUrl, type PageUrl } from '@/platform/navigation'

type Detail = PostDetail | null

const MAX_PREFETCHED = 8

/** Prefetched posts by id, oldest first. */
const details = new Map<string, PostDetail>()
const loading = new Map<string, Promise<Detail>>()

events.on('bz:logout', () => {
  details.clear()
  loading.clear()
})

/** URL of the video page for this platform. */
export function videoDetailUrl(query: string | Record<string, unknown> = ''): PageUrl {
  const page = device.info().platform === 'ios' ? '/pages/info/video_ios' : '/pages/info/video_android'
  if (typeof query !== 'string') return pageUrl(page, query)

  const text = query.replace(/^[?&]+/, '')
  return text ? `${page}?${text}` : page
}

/** Prefetches the post of a video at the tap that opens it. Never rejects. Null if there is nothing to load. */
export function prefetchPostDetail(postId: Id): Promise<Detail> | null {
  const id = String(postId ?? '')
  if (!id || details.has(id)) return null
  if (loading.has(id)) return loading.get(id)!

  const detail: Promise<Detail> = load(id).then((loaded) => {
    const isWanted = loading.get(id) === detail // false if a page has taken it, or after a logout
    if (!isWanted) return loaded

    loading.delete(id)
    if (loaded) store(id, loaded)
    return loaded
  })
  loading.set(id, detail)
  return detail
}

async function load(id: string): Promise<Detail> {
  try {
    const { data } = await homeApi.getDetail(id, false, { silent: true })
    return data || null
  } catch {
    return null // the video page tries again and shows the error
  }
}

function store(id: string, detail: PostDetail): void {
  details.set(id, detail)
  const [oldest] = details.keys()
  if (details.size > MAX_PREFETCHED) details.delete(oldest!)
}

/** Returns the prefetched post or its running request, and forgets it: the next visit loads the post again. */
export function readPrefetchedPostDetail(postId: Id): PostDetail | Promise<Detail> | null {
  const id = String(postId ?? '')
  const detail = details.get(id) ?? loading.get(id) ?? null
  details.delete(id)
  loading.delete(id)
  return detail
}

import type { NoticeItem } from '@/api/message'
import type { NoticeKind } from '../centre/sessionOrder'
import type { PageUrl } from '@/platform/navigation'
import { linkedPage, resolveAppUrl, WEB_PAGES } from '@/utils/page/appLinks'

/** Notices name the same pages with and without a "/" at the end; only with posts it tells two of them apart. */
const NOTICE_PAGES = {
  ...Object.fromEntries(Object.entries(WEB_PAGES).map(([path, page]) => [toggleTrailingSlash(path), page])),
  ...WEB_PAGES,
}

function toggleTrailingSlash(path: string): string {
  return path.endsWith('/') ? path.slice(0, -1) : `${path}/`
}

/** An id anywhere in a text, also behind a longer name such as "lordid=". */
const ID_PATTERN = /id[=:](\d+)/i
/** The page of a content in a longer text. */
const HASH_ROUTE = /#(\/pages\/.*)$/s

const DEFAULT_PAGES = { system: '/pages/info/zhan', activity: '/pages/durad/activeinfo' }

/** The address within the app that a notice of the system leads to; "" when it leads nowhere. */
export function resolveMessageUrl(link: string, kind: Exclude<NoticeKind, 'interact'>): string {
  const text = link.trim().replace(/\/info\/txt(?=\/?(\?|$))/i, '/info/txt')
  const [, behindHash] = HASH_ROUTE.exec(text) ?? []
  const [, id] = ID_PATTERN.exec(text) ?? []
  return behindHash || resolveAppUrl(text, NOTICE_PAGES) || (id ? `${DEFAULT_PAGES[kind]}?id=${id}` : '')
}

/** What a notice of the system is about, where one can collect that: an exhibition, or an activity. */
export function messageTargetId(link: string, kind: Exclude<NoticeKind, 'interact'>): number {
  const [page] = resolveMessageUrl(link, kind).split('?')
  return page === DEFAULT_PAGES[kind] ? Number(/[?&]id=(\d+)/i.exec(link)?.[1] ?? 0) : 0
}

/** The page that a like, collect or comment is about. Old links name no page but the post's id. */
export function interactionPage({ link }: Pick<NoticeItem, 'link'>): PageUrl | undefined {
  const route = resolveAppUrl(link, {})
  const [, id] = ID_PATTERN.exec(link) ?? []
  return linkedPage(route) ?? (id && !route ? `/pages/info/info?id=${id}` : undefined)
}

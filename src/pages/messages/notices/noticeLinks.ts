import type { NoticeItem } from '@/api/message'
import type { NoticeKind } from '../centre/sessionOrder'
import type { PageUrl } from '@/platform/navigation'
import { linkedPage, resolveAppUrl, WEB_PAGES } from '@/utils/page/appLinks'

/** Web paths with and without a trailing "/": only "/info/txt" and "/info/txt/" are different pages. */
const NOTICE_PAGES = {
  ...Object.fromEntries(Object.entries(WEB_PAGES).map(([path, page]) => [toggleTrailingSlash(path), page])),
  ...WEB_PAGES,
}

function toggleTrailingSlash(path: string): string {
  return path.endsWith('/') ? path.slice(0, -1) : `${path}/`
}

/** An id anywhere in a text, also in longer names such as "lordid=". */
const ID_PATTERN = /id[=:](\d+)/i
/** A page of the app behind "#". */
const HASH_ROUTE = /#(\/pages\/.*)$/s

const DEFAULT_PAGES = { system: '/pages/info/zhan', activity: '/pages/durad/activeinfo' }

/** The app's URL for the link of a system or activity notice; "" if there is none. */
export function resolveMessageUrl(link: string, kind: Exclude<NoticeKind, 'interact'>): string {
  const text = link.trim().replace(/\/info\/txt(?=\/?(\?|$))/i, '/info/txt')
  const [, behindHash] = HASH_ROUTE.exec(text) ?? []
  const [, id] = ID_PATTERN.exec(text) ?? []
  return behindHash || resolveAppUrl(text, NOTICE_PAGES) || (id ? `${DEFAULT_PAGES[kind]}?id=${id}` : '')
}

/** Id of the exhibition or activity that a notice links to, to add it to the favourites; 0 if there is none. */
export function messageTargetId(link: string, kind: Exclude<NoticeKind, 'interact'>): number {
  const [page] = resolveMessageUrl(link, kind).split('?')
  return page === DEFAULT_PAGES[kind] ? Number(/[?&]id=(\d+)/i.exec(link)?.[1] ?? 0) : 0
}

/** URL of the post that an interaction is about. Old links contain only its id. */
export function postUrlOf({ link }: Pick<NoticeItem, 'link'>): PageUrl | undefined {
  const route = resolveAppUrl(link, {})
  const [, id] = ID_PATTERN.exec(link) ?? []
  return linkedPage(route) ?? (id && !route ? `/pages/info/info?id=${id}` : undefined)
}

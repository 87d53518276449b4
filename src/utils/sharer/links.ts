import type { Id } from '@/api/records'
import { clientConfig } from '../clientConfig'

const CONTENT_PATHS = {
  txt: '/info/txt/',
  video: '/video/info',
  show: '/info/show/',
  group: '/group/info/',
  visa: '/visa/info/',
  wenda: '/info/wenda/',
  activity: '/info/activity/',
}

export type ShareKind = keyof typeof CONTENT_PATHS

/** Link to a page of the app, mostly for QR codes. Values aren't URL-encoded. */
export function siteHashLink(page: string, query: Record<string, Id | null | undefined>): string {
  const fields = Object.entries(query).filter(([, value]) => value != null)
  const text = fields.map(([name, value]) => `${name}=${value}`).join('&')
  return `${clientConfig.site.url}/#${page}${text && `?${text}`}`
}

/** Link to the web page of a post, exhibition, product or activity; empty for other kinds. */
export function contentShareLink(kind: string, id: Id | null | undefined): string {
  if (!Object.hasOwn(CONTENT_PATHS, kind)) return ''
  return `${clientConfig.site.url}${CONTENT_PATHS[kind as ShareKind]}?id=${id ?? ''}`
}

export function userShareLink(userId: Id | null | undefined): string {
  return `${clientConfig.site.url}/user/info?id=${userId ?? ''}`
}

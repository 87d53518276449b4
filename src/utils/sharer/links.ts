import { type Id } from '@/api/records'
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

/** A link that opens one of the app's pages, mostly for QR codes. Values are written as they are. */
export function siteHashLink(page: string, query: Record<string, Id | null | undefined>): string {
  const fields = Object.entries(query).filter(([, value]) => value != null)
  const text = fields.map(([name, value]) => `${name}=${value}`).join('&')
  return `${clientConfig.site.url}/#${page}${text && `?${text}`}`
}

/** The web page of a post, exhibition, product or activity; empty for any other kind. */
export function contentShareLink(kind: string, id: Id | null | undefined): string {
  if (!Object.hasOwn(CONTENT_PATHS, kind)) return ''
  return `${clientConfig.site.url}${CONTENT_PATHS[kind as ShareKind]}?id=${id ?? ''}`
}

export function userShareLink(userId: Id | null | undefined): string {
  return `${clientConfig.site.url}/user/info?id=${userId ?? ''}`
}

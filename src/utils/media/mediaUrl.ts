import { clientConfig } from '../clientConfig'

export const DEFAULT_AVATAR = '/static/img/user.png'
export const DEFAULT_SHARE_THUMB = '/static/img/share-thumb.jpg'

const { domain, formerDomain } = clientConfig.static
const STATIC_HOST = withoutScheme(domain)
const HOSTS_TO_STRIP = [domain, formerDomain].filter(Boolean).map((url) => withoutScheme(url).toLowerCase())

const NO_VALUE = /^(null|undefined|nan)?$/i
const SERVER_DEFAULT_AVATAR = /\/statics\/wwwroot\/icos\/userimg\.png$/i
const USABLE_AS_IS =
  /^(blob:|data:|file:|filesystem:|content:|wxfile:|_doc\/|_documents\/|_downloads\/|_www\/)|^http|^\/static\//i

const PIXELS_PER_POINT = 3

/** What an image can show for a stored path, key or address: never empty, a default picture at worst. */
export function resolveMediaUrl(path: unknown, fallback = ''): string {
  if (typeof path !== 'string' || isEmpty(path.trim())) return fallback || DEFAULT_AVATAR
  if (USABLE_AS_IS.test(path)) return path
  if (path.startsWith('//')) return `https:${path}`
  if (path.startsWith(STATIC_HOST)) return domain + path.slice(STATIC_HOST.length)
  if (/^\/statics\//i.test(path)) return clientConfig.baseUrl + path
  return domain + path.replace(/^\/+/, '')
}

function isEmpty(path: string): boolean {
  return NO_VALUE.test(path) || SERVER_DEFAULT_AVATAR.test(path)
}

/** The first of a list of paths, or of a text that joins them by ";". */
export function firstImageUrl(paths: unknown, fallback = ''): string {
  const list: unknown[] = Array.isArray(paths) ? paths : String(paths ?? '').split(';')
  const first = list.map((path) => String(path ?? '').trim()).find(Boolean)
  return first ? resolveMediaUrl(first, fallback) : fallback
}

/** A rendition for the shown `width` in points, where the static host can make one. */
export function resizedImageUrl(path: unknown, width: number, fallback = ''): string {
  return rendition(resolveMediaUrl(path, fallback), 'w', width)
}

/** The same for a shown `height`. */
export function fittedImageUrl(path: unknown, height: number): string {
  return rendition(resolveMediaUrl(path), 'h', height)
}

function rendition(url: string, side: 'w' | 'h', points: number): string {
  const pixels = Math.round(points * PIXELS_PER_POINT)
  // A query may hold a signature, which a further parameter would break.
  if (!(pixels > 0) || !url.startsWith(domain) || url.includes('?')) return url
  return `${url}?x-oss-process=image/resize,${side}_${pixels}/quality,q_85`
}

/** Where the cover of an uploaded video lies: beside it. Takes a key or an address. */
export const coverOf = (video: string): string => video.replace(/\.\w+$/, '_cover.jpg')

/** The object key that the server stores, of an address that shows it. */
export function stripStaticHost(url: unknown): string {
  if (typeof url !== 'string') return ''

  const address = withoutScheme(url)
  const host = HOSTS_TO_STRIP.find((known) => address !== url && address.toLowerCase().startsWith(known))
  return (host ? address.slice(host.length) : url).split(/[?#]/)[0]
}

function withoutScheme(url: string): string {
  return url.replace(/^(https?:)?\/\//i, '')
}

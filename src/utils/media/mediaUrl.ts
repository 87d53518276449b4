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

const IMAGE_PIXELS_PER_CSS_PX = 3

/** Converts a stored path, key or URL to a loadable URL. Empty ones become `fallback` or the default avatar. */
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

/** URL of the first picture in a list of paths, or in a text that separates them by ";". */
export function firstImageUrl(paths: unknown, fallback = ''): string {
  const list: unknown[] = Array.isArray(paths) ? paths : String(paths ?? '').split(';')
  const first = list.map((path) => String(path ?? '').trim()).find(Boolean)
  return first ? resolveMediaUrl(first, fallback) : fallback
}

/** URL of a copy for the shown `width` in CSS px, if the media server can resize the picture. */
export function resizedImageUrl(path: unknown, width: number, fallback = ''): string {
  return rendition(resolveMediaUrl(path, fallback), 'w', width)
}

/** Like `resizedImageUrl`, but for the shown `height`. */
export function fittedImageUrl(path: unknown, height: number): string {
  return rendition(resolveMediaUrl(path), 'h', height)
}

function rendition(url: string, side: 'w' | 'h', cssPx: number): string {
  const pixels = Math.round(cssPx * IMAGE_PIXELS_PER_CSS_PX)
  // The query may contain a signature, which another parameter would invalidate.
  if (!(pixels > 0) || !url.startsWith(domain) || url.includes('?')) return url
  return `${url}?x-oss-process=image/resize,${side}_${pixels}/quality,q_85`
}

/** Key or URL of an uploaded video's cover, which is stored beside it. Takes the key or URL of the video. */
export const coverOf = (video: string): string => video.replace(/\.\w+$/, '_cover.jpg')

/** Converts the URL of an uploaded file back to its object key, which the server stores. */
export function stripStaticHost(url: unknown): string {
  if (typeof url !== 'string') return ''

  const address = withoutScheme(url)
  const host = HOSTS_TO_STRIP.find((known) => address !== url && address.toLowerCase().startsWith(known))
  return (host ? address.slice(host.length) : url).split(/[?#]/)[0]
}

function withoutScheme(url: string): string {
  return url.replace(/^(https?:)?\/\//i, '')
}

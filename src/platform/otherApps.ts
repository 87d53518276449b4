import { PlatformError } from './errors'
import * as files from './files'

/** Web sites, and the app stores that a forced update leads to. */
const ALLOWED_SCHEMES = /^(https?|itms-apps|market):/i

/** What a browser shows by itself and cannot run as a page of ours. */
const VIEWABLE_TYPES = /^(application\/pdf|text\/plain|image\/(png|jpeg|gif|webp))\b/

/** A map site's address for one marker, in the coordinates of Chinese maps. */
const MAP_URL: string =
  import.meta.env.VITE_MAP_URL ??
  'https://apis.map.qq.com/uri/v1/marker?marker=coord:{latitude},{longitude};title:{name};addr:{address}&zoom={scale}&referer=baizhouji'

/** Opens an address outside the app. */
export async function openUrl(url: string): Promise<void> {
  if (!ALLOWED_SCHEMES.test(url)) throw new PlatformError('openUrl', 'not supported')
  openLink(url)
}

export async function call(phone: string): Promise<void> {
  const number = phone.replace(/[\s()]/g, '')
  if (!/^\+?[\d-]+$/.test(number)) throw new PlatformError('call', 'not a phone number')
  openLink(`tel:${number}`)
}

export interface Place {
  latitude: number
  longitude: number
  name: string
  address: string
  scale?: number
}

/** Shows a place (GCJ-02) on a map with the way to it. */
export async function showOnMap({ scale = 16, ...place }: Place): Promise<void> {
  const values: Record<string, string | number> = { scale, ...place }
  openLink(MAP_URL.replace(/\{(\w+)\}/g, (_, name) => encodeURIComponent(values[name] ?? '')))
}

/** Shows a local file in a tab of its own. What the browser has no view for rejects. */
export async function openDocument(path: string): Promise<void> {
  const file = await files.read(path)
  const tab = VIEWABLE_TYPES.test(file.type) && window.open(URL.createObjectURL(file))
  if (!tab) throw new PlatformError('openDocument', 'not supported')
}

/** A page cannot ask; sharing tells. */
export function isInstalled(_app: 'weixin' | 'qq'): boolean {
  return true
}

export interface SharedLink {
  title: string
  summary: string
  imageUrl: string
  href: string
}

/** Opens the system's share sheet, where the user picks the app; to close it is no failure. */
export async function share(_to: 'wx_friend' | 'wx_moment' | 'qq', content: SharedLink): Promise<void> {
  try {
    await navigator.share({ title: content.title, text: content.summary, url: content.href || undefined })
  } catch (error) {
    if ((error as Error).name !== 'AbortError') throw new PlatformError('share', 'not supported')
  }
}

function openLink(url: string): void {
  const link = document.createElement('a')
  link.href = url
  link.target = '_blank'
  link.rel = 'noopener noreferrer'
  link.click()
}

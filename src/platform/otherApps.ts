import { PlatformError } from './errors'
import * as files from './files'

/** Web sites, and the app stores that updates link to. */
const ALLOWED_SCHEMES = /^(https?|itms-apps|market):/i

/** File types that browsers display themselves and that can't run scripts with this app's origin. */
const VIEWABLE_TYPES = /^(application\/pdf|text\/plain|image\/(png|jpeg|gif|webp))\b/

/** A map site with one marker, in GCJ-02. */
const MAP_URL: string =
  import.meta.env.VITE_MAP_URL ??
  'https://apis.map.qq.com/uri/v1/marker?marker=coord:{latitude},{longitude};title:{name};addr:{address}&zoom={scale}&referer=baizhouji'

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
  /** Zoom level of the map. */
  scale?: number
}

/** Shows a place (GCJ-02) on a map site. */
export async function showOnMap({ scale = 16, ...place }: Place): Promise<void> {
  const values: Record<string, string | number> = { scale, ...place }
  openLink(MAP_URL.replace(/\{(\w+)\}/g, (_, name) => encodeURIComponent(values[name] ?? '')))
}

/** Opens a local file in a new tab. Rejects if the browser can't display it. */
export async function openDocument(path: string): Promise<void> {
  const file = await files.read(path)
  const tab = VIEWABLE_TYPES.test(file.type) && window.open(URL.createObjectURL(file))
  if (!tab) throw new PlatformError('openDocument', 'not supported')
}

/** Always true, because a page can't check this. */
export function isInstalled(_app: 'weixin' | 'qq'): boolean {
  return true
}

export interface SharedLink {
  title: string
  summary: string
  imageUrl: string
  href: string
}

/** Opens the system's share sheet, where the user picks the app. Closing it is no error. */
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

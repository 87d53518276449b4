import * as dialogs from '@/platform/dialogs'
import * as navigation from '@/platform/navigation'
import * as otherApps from '@/platform/otherApps'
import { openPage } from './open'
import { checkWebAddress, confirmForeignPage, parseUrl } from './webAddress'

/** Path of a web page → the app's page with the same content. A trailing "/" makes a difference. */
type LinkTable = Record<string, string>

/** Pages of the website in shared links, including older links. */
export const WEB_PAGES: LinkTable = {
  '/info/txt/': '/pages/info/info',
  '/info/txt': '/pages/info/wenda',
  '/info/wenda/': '/pages/info/wenda',
  '/video/info': '/pages/info/video',
  '/info/show/': '/pages/info/zhan',
  '/info/activity/': '/pages/durad/activeinfo',
  '/visa/info/': '/pages/durad/pro_visainfo',
  '/group/info/': '/pages/durad/pro_groupinfo',
  '/user/info': '/pages/user/user',
  '/user/index': '/pages/mine/mine',
}

const PAGE = /^\/pages\//
const WEB_ADDRESS = /^https?:\/\//i

/**
 * URL of the app's page that a link leads to. The link is a page URL, a web URL with a page URL after "#", or a web
 * URL or path in `table`. Empty for any other text.
 */
export function resolveAppUrl(text: string, table: LinkTable = WEB_PAGES): string {
  const link = text.trim()
  if (PAGE.test(link)) return link

  const url = WEB_ADDRESS.test(link) ? parseUrl(link) : null
  if (url && PAGE.test(url.hash.slice(1))) return url.hash.slice(1)
  if (!url && !link.startsWith('/')) return ''

  const [, path, query] = url ? ['', url.pathname, url.search] : /^([^?]*)(.*)$/s.exec(link)!
  const route = Object.hasOwn(table, path) ? table[path] : ''
  return route && route + (route === '/pages/user/user' ? query.replace(/([?&])id=/g, '$1userId=') : query)
}

/** Validates a route from outside. Undefined if there is no such page, or only the app itself may open it. */
export function linkedPage(route: string): navigation.PageUrl | undefined {
  const page = navigation.toPageUrl(route)
  return page && navigation.findRoute(page)?.opensByLink !== false ? page : undefined
}

/**
 * Opens a link from a chat message or notice. Ignores pages that only the app itself may open, such as a QR
 * login, and asks before opening a foreign web page.
 */
export async function followLink(text: string): Promise<void> {
  const route = resolveAppUrl(text)
  if (route) {
    const page = linkedPage(route)
    if (page) await openPage(page)
  } else if (WEB_ADDRESS.test(text.trim())) {
    await openWebPage(text.trim())
  }
}

async function openWebPage(address: string): Promise<void> {
  const { ok, url, host, needConfirm } = checkWebAddress(address)
  if (!ok) return dialogs.toast('链接无法打开')
  if (!needConfirm || (await confirmForeignPage(host))) await otherApps.openUrl(url)
}

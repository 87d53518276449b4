import { decodeQueryValue, type PagePath, pageUrl, type PageUrl } from '@/platform/navigation'
import { userUrl } from '@/utils/page/open'
import { parseUrl } from '@/utils/page/webAddress'

export type ScannedCode =
  | { kind: 'ticket'; id: string }
  | { kind: 'chat'; userId: string }
  | { kind: 'group'; groupId: string }
  | { kind: 'page'; url: PageUrl }
  | { kind: 'unknown' }

/** Paths of the website, with the app's page for the same content. */
const WEB_PATHS: [path: RegExp, page: PagePath][] = [
  [/\/info\/txt\/?(?=[?#]|$)/i, '/pages/info/info'],
  [/\/video\/info(?=[?#]|$)/i, '/pages/info/video'],
  [/\/info\/show\/?(?=[?#]|$)/i, '/pages/info/zhan'],
  [/\/info\/wenda\/?(?=[?#]|$)/i, '/pages/info/wenda'],
  [/\/info\/activity\/?(?=[?#]|$)/i, '/pages/durad/activeinfo'],
  [/\/group\/info\/?(?=[?#]|$)/i, '/pages/durad/pro_groupinfo'],
  [/\/visa\/info\/?(?=[?#]|$)/i, '/pages/durad/pro_visainfo'],
]

/** Parameters that scanned codes can't set, because they might redirect a page to another URL. */
const BLOCKED_KEYS = ['url', 'redirect', 'redirecturl', 'src', 'path', 'href']

const WEB_ADDRESS = /^https?:\/\//i
/** Path segments after "/user/" that aren't user ids. */
const RESERVED_SEGMENTS = /^(user|userinfo|info|index|list)$/i

/**
 * Interprets a scanned text. If `source` is "messages", codes of users and groups start a chat. Host allowlist: only
 * URLs on `hosts` have a special meaning, others open as web pages.
 */
export function readScannedCode(text: string, source: string, hosts: string[]): ScannedCode {
  const isWeb = WEB_ADDRESS.test(text)
  const isOurs = !isWeb || hosts.includes(parseUrl(text)?.host ?? '')
  const known = isOurs ? readOwnCode(text, source) : undefined
  if (known) return known
  return isWeb ? { kind: 'page', url: pageUrl('/pages/common/webview', { url: text }) } : { kind: 'unknown' }
}

function readOwnCode(text: string, source: string): ScannedCode | undefined {
  const [, token] = /baizhouji:\/\/qrlogin[?&]token=([^&#]+)/i.exec(text) ?? []
  if (token) return { kind: 'page', url: pageUrl('/pages/login/qrconfirm', { token }) }

  const ticket = /pages\/mine\/piaojiainfo(?=[?#/]|$)/i.test(text) && parameterOf(text, 'id')
  if (ticket && /^\d+$/.test(ticket)) return { kind: 'ticket', id: ticket }

  const conversation = source === 'messages' && readConversation(text)
  if (conversation) return conversation

  const userId = userIn(text)
  const url = userId ? userUrl(userId) : contentIn(text)
  return url && { kind: 'page', url }
}

function readConversation(text: string): ScannedCode | undefined {
  const [userId, groupId] = ['userId', 'sessionId'].map((key) => parameterOf(text, key, '^|[?&#]'))
  if (userId) return { kind: 'chat', userId }
  return groupId ? { kind: 'group', groupId } : undefined
}

function userIn(text: string): string {
  const userId = parameterOf(text, 'userId')
  if (userId) return userId

  const id = /\/user\/info\/?(?=[?#]|$)/i.test(text) && parameterOf(text, 'id')
  const [, segment = ''] = /\/user\/([^?&#/]*)/i.exec(text) ?? []
  return id || (RESERVED_SEGMENTS.test(segment) ? '' : decodeQueryValue(segment))
}

function contentIn(text: string): PageUrl | undefined {
  const [, path = '', query = ''] = /#(\/pages\/[\w/-]+)(?:\?([^#\s]*))?/.exec(text) ?? []
  const page = WEB_PATHS.find(([, known]) => known === path)?.[1]
  if (page) return pageUrl(page, safeParameters(query))

  const id = parameterOf(text, 'id')
  const linked = id && WEB_PATHS.find(([known]) => known.test(text))?.[1]
  return linked ? pageUrl(linked, { id }) : undefined
}

function safeParameters(query: string): Record<string, string> {
  const pairs = query.split('&').map((pair): [string, string] => {
    const [, key, value] = /^([^=]*)=?(.*)$/.exec(pair)!
    return [key, decodeQueryValue(value)]
  })
  return Object.fromEntries(
    pairs.filter(([key]) => /^[\w-]+$/.test(key) && !BLOCKED_KEYS.includes(key.toLowerCase())),
  )
}

/** Value of a URL parameter, whose name is case-insensitive; empty if it is missing. */
function parameterOf(text: string, key: string, before = '[?&#]'): string {
  const [, value = ''] = new RegExp(`(?:${before})${key}=([^&#/]+)`, 'i').exec(text) ?? []
  return decodeQueryValue(value)
}

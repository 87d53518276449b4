import * as dialogs from '@/platform/dialogs'
import { clientConfig } from '@/utils/clientConfig'

const TRUSTED_SITE_DOMAINS: string[] = [clientConfig.site.domain]

export interface WebAddressCheck {
  /** The page may be opened, after a confirmation if `needConfirm`. */
  ok: boolean
  url: string
  host: string
  needConfirm: boolean
  reason: 'protocol' | 'host' | ''
}

/** Validates a URL as browsers parse it, because that decides what is opened. */
export function checkWebAddress(address: unknown): WebAddressCheck {
  const url = String(address ?? '').trim()
  const refuse = (reason: 'protocol' | 'host', host = '') => ({
    ok: false,
    url,
    host,
    needConfirm: false,
    reason,
  })
  if (!/^https?:\/\//i.test(url)) return refuse('protocol')
  const { href = '', hostname: host = '' } = parseUrl(url) ?? {}
  if (!host.includes('.')) return refuse('host', host)
  return { ok: true, url: href, host, needConfirm: !isTrustedHost(host), reason: '' }
}

/** Null if the text isn't a valid URL. */
export function parseUrl(text: string): URL | null {
  try {
    return new URL(text)
  } catch {
    return null
  }
}

export function isTrustedHost(host: string): boolean {
  const name = host.toLowerCase()
  return TRUSTED_SITE_DOMAINS.some((domain) => name === domain || name.endsWith(`.${domain}`))
}

export async function confirmForeignPage(host: string): Promise<boolean> {
  const { confirmed } = await dialogs.modal({
    title: '即将打开外部网页',
    content: `该网页来自 App 之外的网站（${host}），请确认来源可信后再打开。`,
    confirmText: '继续打开',
    cancelText: '取消',
  })
  return confirmed
}

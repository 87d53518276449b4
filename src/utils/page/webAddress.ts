import * as dialogs from '@/platform/dialogs'
import { clientConfig } from '@/utils/clientConfig'

const TRUSTED_SITE_DOMAINS: string[] = [clientConfig.site.domain]

export interface WebAddressCheck {
  /** The address may be loaded, if need be after a question. */
  ok: boolean
  url: string
  host: string
  needConfirm: boolean
  reason: 'protocol' | 'host' | ''
}

/** Judges an address by what a browser makes of it, which is what will be loaded. */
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

/** Null for what no browser would load. */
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

/** Nobody leaves the app's own pages without knowing. Resolves with whether the user wants to. */
export async function confirmForeignPage(host: string): Promise<boolean> {
  const { confirmed } = await dialogs.modal({
    title: '即将打开外部网页',
    content: `该网页来自 App 之外的网站（${host}），请确认来源可信后再打开。`,
    confirmText: '继续打开',
    cancelText: '取消',
  })
  return confirmed
}

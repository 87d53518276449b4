import { clientConfig } from '@/utils/clientConfig'

const TRUSTED_SITE_DOMAINS: string[] = [clientConfig.site.domain]

export interface WebviewUrlCheck {
  /** The address may be loaded, if need be after a question. */
  ok: boolean
  url: string
  host: string
  needConfirm: boolean
  reason: 'protocol' | 'host' | ''
}

/** Judges an address by what a browser makes of it, which is what will be loaded. */
export function checkWebviewUrl(address: unknown): WebviewUrlCheck {
  const url = String(address ?? '').trim()
  const refuse = (reason: 'protocol' | 'host', host = '') => ({
    ok: false,
    url,
    host,
    needConfirm: false,
    reason,
  })
  if (!/^https?:\/\//i.test(url)) return refuse('protocol')
  if (!URL.canParse(url)) return refuse('host')

  const { href, hostname: host } = new URL(url)
  if (!host.includes('.')) return refuse('host', host)
  return { ok: true, url: href, host, needConfirm: !isTrustedHost(host), reason: '' }
}

export function isTrustedHost(host: string): boolean {
  const name = host.toLowerCase()
  return TRUSTED_SITE_DOMAINS.some((domain) => name === domain || name.endsWith(`.${domain}`))
}

import { version, versionCode } from '../../package.json'
import * as runtime from '@/platform/runtime'

const settings = import.meta.env
const apiHost: string = settings.VITE_API_URL ?? runtime.origin
const siteUrl: string = settings.VITE_SITE_URL ?? runtime.origin

/** Build-time configuration. Hosts that aren't set default to the one that serves the app. */
export const clientConfig = {
  env: settings.PROD ? 'prod' : 'dev',
  debug: settings.VITE_DEBUG === 'true',
  appVersion: version,
  appVersionCode: versionCode,

  /** Origin of the API, without a trailing slash. */
  baseUrl: apiHost,
  static: {
    /** Base URL of uploaded media, with a trailing slash. */
    domain: (settings.VITE_STATIC_URL ?? `${apiHost}/files/`) as string,
    /** Former base URL, which old records may contain. */
    formerDomain: (settings.VITE_FORMER_STATIC_URL ?? '') as string,
  },
  site: {
    url: siteUrl,
    /** Web pages on this domain and its subdomains open without a confirmation. */
    domain: (settings.VITE_SITE_DOMAIN ?? new URL(siteUrl).hostname) as string,
  },
  /** App Store page of the iOS app; empty if there is none. */
  appStore: { url: (settings.VITE_APP_STORE_URL ?? '') as string },

  pagination: { pageSize: 20 },
  /** Sizes in bytes. */
  upload: {
    compressAbove: 10 * 1024 * 1024,
    maxVideoSize: 200 * 1024 * 1024,
  },
  storage: {
    accessToken: 'access_token',
    refreshToken: 'refresh_token',
    userInfo: 'user_info',
    tokenExpire: 'token_expire',
    hasShownGuide: 'has_shown_guide',
    lastCheckTime: 'updater_last_check_time',
    skippedVersion: 'updater_skipped_version',
  },
} as const

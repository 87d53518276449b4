import { version, versionCode } from '../../package.json'
import * as runtime from '@/platform/runtime'

const settings = import.meta.env
const apiHost: string = settings.VITE_API_URL ?? runtime.origin
const siteUrl: string = settings.VITE_SITE_URL ?? runtime.origin

/** What is fixed when the app is built. A host that is not set is the one that serves the app. */
export const clientConfig = {
  env: settings.PROD ? 'prod' : 'dev',
  debug: settings.VITE_DEBUG === 'true',
  appVersion: version,
  appVersionCode: versionCode,

  /** Origin of the API, without a slash at its end. */
  baseUrl: apiHost,
  static: {
    /** Where stored media are served, with a slash at its end. */
    domain: (settings.VITE_STATIC_URL ?? `${apiHost}/files/`) as string,
    /** An address that served them earlier; records may still hold it. */
    formerDomain: (settings.VITE_FORMER_STATIC_URL ?? '') as string,
  },
  site: {
    url: siteUrl,
    /** Pages below this domain are our own and open in the app without a question. */
    domain: (settings.VITE_SITE_DOMAIN ?? new URL(siteUrl).hostname) as string,
  },
  /** The iOS app's store page; empty when there is none. */
  appStore: { url: (settings.VITE_APP_STORE_URL ?? '') as string },

  pagination: { pageSize: 20 },
  upload: {
    compressAbove: 10 * 1024 * 1024,
    maxVideoSize: 200 * 1024 * 1024,
  },
  /** Names of storage keys that several modules share. */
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

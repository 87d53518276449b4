import * as network from '@/platform/network'
import * as runtime from '@/platform/runtime'
import { clientConfig } from '../clientConfig'
import { logger } from '../logger'

const REQUEST_TIMEOUT_MS = 10_000

/** Versions of the running app. */
export interface AppVersionInfo {
  appid: string
  versionCode: number
  versionName: string
  /** Version of the native package around the app; 0 without one. */
  pkgVersionCode: number
}

export interface UpdateInfo {
  versionCode: number | string
  versionName: string
  /** "apk" is a new native package, anything else an update package. */
  updateType?: string
  forceUpdate?: boolean | number
  updateLog?: string
  downloadUrl: string
}

export async function getAppVersionInfo(): Promise<AppVersionInfo> {
  const { appid, code, name, packageCode } = await runtime.version()
  return { appid, versionCode: code, versionName: name, pkgVersionCode: packageCode }
}

/** Resolves with a newer version, or null if there is none. Rejects if the check fails. */
export async function requestVersionCheck(
  versionCode: number,
  pkgVersionCode = 0,
): Promise<UpdateInfo | null> {
  logger.log('[Updater] 检查更新, 当前版本号:', versionCode, '原生安装包版本号:', pkgVersionCode)
  const { status, data: reply } = await network.request({
    url: `${clientConfig.baseUrl}/open/app/version/check`,
    data: { versionCode, pkgVersionCode },
    timeout: REQUEST_TIMEOUT_MS,
  })
  if (status >= 400 || typeof reply !== 'object') throw new Error(`版本检测失败，HTTP ${status}`)

  const offer: UpdateInfo | undefined = reply.code === 0 ? reply.data : undefined
  if (!offer || !isNewer(offer, { versionCode, pkgVersionCode })) {
    logger.log('[Updater] 已是最新版本')
    return null
  }
  logger.log(
    '[Updater] 发现新版本:',
    offer.versionName,
    '类型:',
    offer.updateType,
    '强制:',
    offer.forceUpdate,
  )
  return offer
}

/** Compares a native package with the installed one, an update package with the running app. */
export function isNewer(
  { updateType, versionCode }: UpdateInfo,
  running: Pick<AppVersionInfo, 'versionCode' | 'pkgVersionCode'>,
): boolean {
  const installed = (updateType === 'apk' && running.pkgVersionCode) || running.versionCode
  return Number(versionCode) > installed
}

/** Splits release notes into items. Line breaks may also be escaped as "\n". */
export function splitUpdateLog(text?: string | null): string[] {
  return (text ?? '')
    .replace(/\\+n/g, '\n')
    .replace(/\\r/g, '')
    .split(/[\r\n;；]/)
    .map((line) => line.trim())
    .filter(Boolean)
}

import * as navigation from '@/platform/navigation'
import * as storage from '@/platform/storage'
import { MINUTE_MS } from '#shared/durations'
import { clientConfig } from '../clientConfig'
import { logger } from '../logger'
import { promptPackageUpdate, runHotUpdate } from './offers'
import { getAppVersionInfo, requestVersionCheck, type UpdateInfo } from './versionCheck'

export { downloadUpdatePackage, installUpdatePackage, moveUpdatePackage } from './installPackage'
export { isIOSRuntime, openDownload, restartApp } from './offers'
export {
  type AppVersionInfo,
  getAppVersionInfo,
  isNewer,
  requestVersionCheck,
  splitUpdateLog,
  type UpdateInfo,
} from './versionCheck'
import { msSince } from '@/utils/msSince'

/** Storage key of the update that the forced-update page offers. */
export const FORCED_UPDATE_KEY = 'force_update_info'

const FORCED_UPDATE_PAGE = '/pages/update/force-update'
const MIN_CHECK_INTERVAL_MS = 30 * MINUTE_MS
const { lastCheckTime: LAST_CHECK_KEY, skippedVersion: SKIPPED_KEY } = clientConfig.storage

export interface CheckOptions {
  /** Started by the user: checks at any time, and offers a skipped version again. */
  force?: boolean
  ignoreInterval?: boolean
  onNoUpdate?: () => void
  onError?: (error: unknown) => void
}

let isChecking = false
/** Whether an update is being offered or installed, or waits for the restart: a second offer must not cover it. */
let isOffering = false
let isOpeningForcedPage = false
let forceUpdateBypassed = false

// Navigation guard: no other page can open while the forced-update page is open or loading.
navigation.intercept(
  ['push', 'redirect', 'relaunch'],
  () => forceUpdateBypassed || !(isOpeningForcedPage || isForcedPageOpen()),
)

/** Allows the user to skip forced updates until the next start. */
export function bypassForcedUpdate(): void {
  forceUpdateBypassed = true
  logger.log('[Updater] 本次启动已临时跳过强制更新')
}

/** Checks for a newer version and offers it. Doesn't wait for the user's answer, and never rejects. */
export async function checkUpdate(options: CheckOptions = {}): Promise<void> {
  if (isChecking || isOffering) return logger.log('[Updater] 正在检查中，跳过')

  isChecking = true
  try {
    await check(options)
  } catch (error) {
    logger.error('[Updater] 检查更新异常:', error)
    options.onError?.(error)
  } finally {
    isChecking = false
  }
}

async function check({ force, ignoreInterval, onNoUpdate }: CheckOptions): Promise<void> {
  const lastCheckAt = storage.get<number>(LAST_CHECK_KEY) ?? 0
  if (!force && !ignoreInterval && msSince(lastCheckAt) < MIN_CHECK_INTERVAL_MS)
    return logger.log('[Updater] 距上次检查不足 30 分钟，跳过')

  const { versionCode, pkgVersionCode } = await getAppVersionInfo()
  const info = await requestVersionCheck(versionCode, pkgVersionCode).finally(saveCheckTime)
  if (!info) {
    onNoUpdate?.()
  } else if (info.forceUpdate) {
    await openForcedUpdatePage(info)
  } else if (!force && storage.get(SKIPPED_KEY) === info.versionCode) {
    logger.log('[Updater] 版本', info.versionCode, '已跳过')
  } else {
    offerUpdate(info)
  }
}

function saveCheckTime(): void {
  try {
    storage.set(LAST_CHECK_KEY, Date.now())
  } catch (error) {
    logger.warn('[Updater] 检查时间未保存:', error)
  }
}

function offerUpdate(info: UpdateInfo): void {
  isOffering = true
  const offered = info.updateType === 'apk' ? promptPackageUpdate(info.downloadUrl) : runHotUpdate(info)
  offered.catch((error) => logger.error('[Updater] 更新提示异常:', error)).finally(() => (isOffering = false))
}

async function openForcedUpdatePage(info: UpdateInfo): Promise<void> {
  if (forceUpdateBypassed) return logger.log('[Updater] 本次启动已临时跳过强制更新，不再进入更新页')
  if (isForcedPageOpen()) return

  storage.setWithFallback(FORCED_UPDATE_KEY, info)
  try {
    const opened = navigation.push(FORCED_UPDATE_PAGE)
    isOpeningForcedPage = true
    await opened
  } catch (error) {
    logger.error('[Updater] 强制更新页跳转失败，回退弹窗:', error)
    offerUpdate(info)
  } finally {
    isOpeningForcedPage = false
  }
}

function isForcedPageOpen(): boolean {
  return navigation.pages().some(({ route }) => `/${route}` === FORCED_UPDATE_PAGE)
}

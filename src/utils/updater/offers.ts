/*
 * Asks the user about an update and carries out the answer. An update package is confirmed in a
 * dialog, then downloaded, moved and installed while progress events feed the overlay; a native
 * package only leads to the store or to a download outside the app. The promise of `runHotUpdate`
 * matters to the caller, which makes no further offer until it settles.
 */
import * as dialogs from '@/platform/dialogs'
import * as otherApps from '@/platform/otherApps'
import * as runtime from '@/platform/runtime'
import * as storage from '@/platform/storage'
import { clientConfig } from '../clientConfig'
import { logger } from '../logger'
import { downloadUpdatePackage, installUpdatePackage, moveUpdatePackage } from './installPackage'
import { emitUpdateProgress } from './progressEvent'
import { splitUpdateLog, type UpdateInfo } from './versionCheck'

const { skippedVersion: SKIPPED_KEY } = clientConfig.storage

export const isIOSRuntime = (): boolean => runtime.osName === 'iOS'

export function restartApp(): void {
  logger.log('[Updater] 即将重启应用')
  runtime.restart()
}

/**
 * Offers an update package, and installs it if the user agrees. Resolves only if the user skips it: after the
 * installation, the app has to restart.
 */
export async function runHotUpdate(info: UpdateInfo): Promise<void> {
  // A refusal is stored as a skipped version, so automatic checks stay quiet about it.
  if (!(await confirmUpdate(info))) return skipVersion(info)

  await new Promise<void>((resolve) => {
    // `install` hands itself over as the retry action, so each retry runs the whole sequence again
    // under the same promise. Only the cancel action settles that promise, after the version is
    // stored as skipped.
    const install = () => void installWithOverlay(info, install, () => resolve(skipVersion(info)))
    install()
  })
}

async function confirmUpdate({
  versionName,
  forceUpdate,
  updateType,
  updateLog,
}: UpdateInfo): Promise<boolean> {
  const packageKind = updateType === 'apk' ? '安装包更新' : '热修复更新'
  const urgency = forceUpdate ? ['【重要更新，必须升级】'] : []
  const lines = [...urgency, isIOSRuntime() ? '内容更新' : packageKind, '', ...splitUpdateLog(updateLog)]
  const { confirmed } = await dialogs.modal({
    title: `发现新版本 ${versionName}`,
    content: lines.join('\n').trim(),
    confirmText: '立即更新',
    cancelText: '稍后再说',
    showCancel: !forceUpdate,
  })
  return confirmed
}

function skipVersion({ versionCode }: UpdateInfo): void {
  logger.log('[Updater] 用户取消更新')
  try {
    // Stored with its type unchanged, because the next check compares it with `===`: a stored 9001
    // wouldn't match an offered "9001".
    storage.set(SKIPPED_KEY, versionCode)
  } catch (error) {
    logger.warn('[Updater] 跳过的版本未保存:', error) // so it is offered again
  }
}

async function installWithOverlay(info: UpdateInfo, retry: () => void, cancel: () => void): Promise<void> {
  // Has to come first: "show" starts a new event list, and its callbacks stay available to an
  // overlay that is mounted later.
  emitUpdateProgress({
    type: 'show',
    title: '正在下载更新',
    statusText: `检测到新版本 ${info.versionName}，正在下载…`,
    onConfirm: restartApp,
    onRetry: retry,
    onCancel: cancel,
  })
  try {
    // Renames `progress` to the event's `percent`; the sizes and the speed pass through unchanged.
    const downloaded = await downloadUpdatePackage(info.downloadUrl, ({ progress, ...sizes }) =>
      emitUpdateProgress({ type: 'progress', percent: progress, ...sizes }),
    )
    const path = await moveUpdatePackage(downloaded)
    emitUpdateProgress({ type: 'status', phase: 'installing', text: '下载完成，正在安装…' })
    await installUpdatePackage(path)
    // Reached only if the installation succeeded; after a failure the stored skip stays.
    storage.remove(SKIPPED_KEY)
    emitUpdateProgress({ type: 'done', statusText: '热修复已就绪，重启后生效' })
  } catch (error) {
    logger.error('[Updater] 热修复失败:', error)
    // Failures end here as an event, so the overlay can offer the retry, and the promise of
    // `runHotUpdate` stays pending.
    emitUpdateProgress({ type: 'error', message: (error as Error).message || '更新失败，请稍后重试' })
  }
}

/** Offers a new native package: in the app store on iOS, elsewhere as a download. */
export async function promptPackageUpdate(downloadUrl: string): Promise<void> {
  if (isIOSRuntime()) return promptStoreUpdate()

  const { confirmed } = await dialogs.modal({
    title: '需要更新安装包',
    content: '有新版本安装包，请下载后手动安装',
    confirmText: '去下载',
  })
  if (confirmed) await openDownload(downloadUrl)
}

async function promptStoreUpdate(): Promise<void> {
  // The store's address is optional. Without it the dialog tells the user to search for the app,
  // and its button only closes it.
  const { url } = clientConfig.appStore
  await dialogs.modal({
    title: '需要更新应用',
    content: url
      ? '当前版本需要更新，请前往 App Store 更新到最新版本后继续使用。'
      : '当前版本需要更新，请在 App Store 中搜索本应用并更新到最新版本后继续使用。',
    confirmText: url ? '前往 App Store' : '我知道了',
    showCancel: false,
  })
  if (url) await otherApps.openUrl(url)
}

/** Opens a download outside the app. Resolves with false if the server's `url` isn't a web address. */
export async function openDownload(url: string): Promise<boolean> {
  // The address comes from the server, so anything but http or https, such as "file:", shows a
  // toast and isn't handed to another app.
  const isWebAddress = /^https?:\/\//i.test(url)
  if (isWebAddress) await otherApps.openUrl(url)
  else dialogs.toast('下载地址不可用，请稍后重试')
  return isWebAddress
}

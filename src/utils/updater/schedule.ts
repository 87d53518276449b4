import { afterStartup } from '@/platform/idle'
import { HOUR_MS } from '#shared/durations'
import { logger } from '../logger'
import { privacy } from '../privacy'
import { msSince } from '@/utils/msSince'

export const AUTO_UPDATE_INTERVAL_MS = HOUR_MS

let hourlyTimer: ReturnType<typeof setInterval> | undefined
let lastAutoCheckAt = 0

/** Checks for updates now and every hour. */
export function startAutoUpdateCheck(): void {
  startHourlyUpdateCheck()
  void runAutoUpdateCheck('app-launch')
}

/** Called when the app returns to the foreground: checks at once if the last check is an hour old. */
export function resumeAutoUpdateCheck(): void {
  startHourlyUpdateCheck()
  if (msSince(lastAutoCheckAt) < AUTO_UPDATE_INTERVAL_MS)
    logger.log('[Updater] 距上次自动检查不足 1 小时，跳过')
  else void runAutoUpdateCheck('foreground')
}

export function stopHourlyUpdateCheck(): void {
  clearInterval(hourlyTimer)
  hourlyTimer = undefined
  logger.log('[Updater] 已停止定时检查')
}

function startHourlyUpdateCheck(): void {
  hourlyTimer ??= setInterval(() => void runAutoUpdateCheck('interval'), AUTO_UPDATE_INTERVAL_MS)
}

/** Loads the updater lazily, so that the app's start doesn't wait for it. */
async function runAutoUpdateCheck(source: 'app-launch' | 'interval' | 'foreground'): Promise<void> {
  if (!privacy.isAgreed()) return // consent withdrawn since the timer started

  lastAutoCheckAt = Date.now()
  logger.log('[Updater] 自动检查更新，触发来源:', source)
  const onError = (error: unknown) => logger.warn('[Updater] 自动检查更新失败:', (error as Error).message)
  try {
    await afterStartup()
    const { checkUpdate } = await import('.')
    await checkUpdate({
      ignoreInterval: true,
      onNoUpdate: () => logger.log('[Updater] 自动检查：已是最新版本'),
      onError,
    })
  } catch (error) {
    onError(error)
  }
}

import * as device from '@/platform/device'
import { logger } from './logger'

/** Puts a text on the clipboard; false when there is nothing to copy. Says nothing to the user. */
export function copyText(text: unknown): boolean {
  const copied = String(text ?? '').trim()
  if (!copied) return false

  device.copyText(copied).catch((error) => logger.warn('[copyText]', error))
  return true
}

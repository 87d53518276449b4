import * as device from '@/platform/device'
import { logger } from './logger'

/** Puts a text on the clipboard, and resolves with whether it is there. Says nothing to the user. */
export async function copyText(text: unknown): Promise<boolean> {
  const copied = String(text ?? '').trim()
  if (!copied) return false

  try {
    await device.copyText(copied)
    return true
  } catch (error) {
    logger.warn('[copyText]', error)
    return false
  }
}

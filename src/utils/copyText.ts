import * as device from '@/platform/device'
import { logger } from './logger'

/** Copies a text to the clipboard. Returns whether that worked; the caller informs the user. */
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

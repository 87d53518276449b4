import { PlatformError } from '@/platform/errors'

/**
 * Sends what may well arrive twice, such as how a switch stands. Without a reply nobody knows whether it has arrived, so
 * it is sent once more.
 */
export async function sendSettled<Reply>(send: (isAgain: boolean) => Promise<Reply>): Promise<Reply> {
  try {
    return await send(false)
  } catch (error) {
    if (!(error instanceof PlatformError)) throw error
    return send(true)
  }
}

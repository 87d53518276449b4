import { PlatformError } from '@/platform/errors'
import { loadUnasked } from './inPlace'

type Send<Reply> = (isAgain: boolean) => Promise<Reply>

/**
 * Sends what may well arrive twice, such as how a switch stands. Without a reply nobody knows whether it has arrived, so
 * it is sent once more. Until then nothing is told of a failure: who reads of one takes back what has been done.
 */
export const sendSettled = <Reply>(send: Send<Reply>): Promise<Reply> =>
  sendTwice((isAgain) => (isAgain ? send(true) : loadUnasked(() => send(false))))

/** Sends once more what has got no reply. */
export async function sendTwice<Reply>(send: Send<Reply>): Promise<Reply> {
  try {
    return await send(false)
  } catch (error) {
    if (!(error instanceof PlatformError)) throw error
    return send(true)
  }
}

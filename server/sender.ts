import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Context } from './context'

type Sender = Pick<Context, 'sendCode' | 'sendText'>

/** Prints all messages, if there is no module for sending them. */
export const printingSender: Sender = {
  sendCode: (target, code) => console.log(`Code for ${target}: ${code}`),
  sendText: (to, text) => console.log(`Text for ${to}: ${text}`),
}

/** Loads the operator's own module for sending messages. */
export async function loadSender(file: string): Promise<Sender> {
  const { sendCode, sendText } = (await import(pathToFileURL(resolve(file)).href)) as Sender
  if (typeof sendCode !== 'function' || typeof sendText !== 'function')
    throw new Error('it should export the functions sendCode and sendText')
  return { sendCode, sendText }
}

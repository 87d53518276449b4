import type { TransitionContext } from '../services/orders/transitions'

/** What a command works with, beside the running server. */
export interface CommandContext extends TransitionContext {
  /** Key of the signatures that this server gives out. */
  secret: string
  /** Folder of the database. */
  dataDir: string
  /** Where the app is reached. */
  home: string
}

/** Told what stands behind its name, a command gives what is to be read: rows, or a sentence. */
export interface Command {
  /** What it asks for, as an example: '12 "why"'. */
  asks: string
  run: (desk: CommandContext, words: string[]) => object[] | string | Promise<string>
}

/** By name; a name may have two words. */
export type Commands = Record<string, Command>

/** A command that is written wrongly. The message says what is wrong, in front of how it is written. */
export class UsageError extends Error {}

export const listCommand = (rows: (desk: CommandContext) => object[]): Command => ({
  asks: '',
  run(desk, words) {
    refuseExtraArguments(words)
    return rows(desk)
  },
})

/** Does something with one record; what stands behind its number is a text, such as a reason. */
export const recordCommand = (
  work: (desk: CommandContext, id: number, text: string) => void | Promise<void>,
  text = '',
): Command => ({
  asks: `12 ${text}`.trim(),
  async run(desk, [id, ...words]) {
    const record = parseId(id)
    if (!text || words.every(isNumber)) refuseExtraArguments(words) // a number is no reason, but another record
    await work(desk, record, words.join(' '))
    return `${id}: done`
  },
})

const isNumber = (word: string): boolean => /^\d+$/.test(word)

export function parseId(word?: string): number {
  if (!word) throw new UsageError('A number is missing.')
  if (!isNumber(word)) throw new UsageError(`"${word}" is not a number.`)
  return Number(word)
}

/** Otherwise the operator would take it for done, too. */
export function refuseExtraArguments([word]: string[]): void {
  if (word !== undefined) throw new UsageError(`"${word}" is one argument too many: nothing was done.`)
}

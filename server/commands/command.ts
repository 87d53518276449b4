import type { StepContext } from '../services/orders/steps'

/** What a command works with, beside the running server. */
export interface Desk extends StepContext {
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
  run: (desk: Desk, words: string[]) => object[] | string | Promise<string>
}

/** By name; a name may have two words. */
export type Commands = Record<string, Command>

/** A command that is written wrongly. The message says what is wrong, in front of how it is written. */
export class Misused extends Error {}

export const list = (rows: (desk: Desk) => object[]): Command => ({
  asks: '',
  run(desk, words) {
    refuseMore(words)
    return rows(desk)
  },
})

/** Does something with one record; what stands behind its number is a text, such as a reason. */
export const act = (
  work: (desk: Desk, id: number, text: string) => void | Promise<void>,
  text = '',
): Command => ({
  asks: `12 ${text}`.trim(),
  async run(desk, [id, ...words]) {
    const record = numberIn(id)
    if (!text || words.every(isNumber)) refuseMore(words) // a number is no reason, but another record
    await work(desk, record, words.join(' '))
    return `${id}: done`
  },
})

const isNumber = (word: string): boolean => /^\d+$/.test(word)

export function numberIn(word?: string): number {
  if (!word) throw new Misused('A number is missing.')
  if (!isNumber(word)) throw new Misused(`"${word}" is not a number.`)
  return Number(word)
}

/** Otherwise the operator would take it for done, too. */
export function refuseMore([word]: string[]): void {
  if (word !== undefined) throw new Misused(`"${word}" is one argument too many: nothing was done.`)
}

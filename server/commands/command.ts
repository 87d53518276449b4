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

/** It can't be done as it was asked for. */
export class Misused extends Error {}

export const list = (rows: (desk: Desk) => object[]): Command => ({ asks: '', run: rows })

/** Does something with one record; what stands behind its number is a text, such as a reason. */
export const act = (
  work: (desk: Desk, id: number, text: string) => void | Promise<void>,
  text = '',
): Command => ({
  asks: `12 ${text}`.trim(),
  async run(desk, [id, ...words]) {
    await work(desk, numberIn(id), words.join(' '))
    return `${id}: done`
  },
})

export function numberIn(word = ''): number {
  if (!/^\d+$/.test(word)) throw new Misused()
  return Number(word)
}

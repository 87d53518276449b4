import type { TransitionContext } from '../services/orders/transitions'

/** What a command works with, beside the running server. */
export interface CommandContext extends TransitionContext {
  /** Key of the signatures that this server gives out. */
  secret: string
  /** Folder of the database. */
  dataDir: string
  /** Where the app is reached. */
  appUrl: string
}

/** Told what stands behind its name, a command gives what is to be read: rows, or a sentence. */
export interface Command {
  /** What it asks for, as an example: '12 "why"'. */
  usage: string
  run: (context: CommandContext, args: string[]) => object[] | string | Promise<string>
}

/** By name; a name may have two words. */
export type Commands = Record<string, Command>

/** A command that is written wrongly. The message says what is wrong, in front of how it is written. */
export class UsageError extends Error {}

export const listCommand = (rows: (context: CommandContext) => object[]): Command => ({
  usage: '',
  run(context, args) {
    refuseExtraArguments(args)
    return rows(context)
  },
})

/** Does something with one record; what stands behind its number is a text, such as a reason. */
export const recordCommand = (
  work: (context: CommandContext, id: number, text: string) => void | Promise<void>,
  textExample = '',
): Command => ({
  usage: `12 ${textExample}`.trim(),
  async run(context, [id, ...args]) {
    const record = parseId(id)
    if (!textExample || args.every(isNumber)) refuseExtraArguments(args) // a number is no reason, but another record
    await work(context, record, args.join(' '))
    return `${id}: done`
  },
})

const isNumber = (text: string): boolean => /^\d+$/.test(text)

export function parseId(arg?: string): number {
  if (!arg) throw new UsageError('A number is missing.')
  if (!isNumber(arg)) throw new UsageError(`"${arg}" is not a number.`)
  return Number(arg)
}

/** Otherwise the operator would take it for done, too. */
export function refuseExtraArguments([arg]: string[]): void {
  if (arg !== undefined) throw new UsageError(`"${arg}" is one argument too many: nothing was done.`)
}

import type { TransitionContext } from '../services/orders/transitions'

/** Dependencies of the admin commands, which run in a process of their own. */
export interface CommandContext extends TransitionContext {
  /** Key for signed URLs. */
  secret: string
  dataDir: string
  appUrl: string
}

/** An admin command. `run` gets the arguments after its name, and returns the output: rows or a message. */
export interface Command {
  /** Example of its arguments: '12 "why"'. */
  usage: string
  run: (context: CommandContext, args: string[]) => object[] | string | Promise<string>
}

/** Commands by name, which may have two words. */
export type Commands = Record<string, Command>

/** A wrong command or argument. The message is printed above the usage. */
export class UsageError extends Error {}

export const listCommand = (rows: (context: CommandContext) => object[]): Command => ({
  usage: '',
  run(context, args) {
    refuseExtraArguments(args)
    return rows(context)
  },
})

/** Lists what belongs to one record. */
export const sublistCommand = (rows: (context: CommandContext, id: number) => object[]): Command => ({
  usage: '12',
  run(context, [id, ...extraArgs]) {
    const record = parseId(id)
    refuseExtraArguments(extraArgs)
    const list = rows(context, record)
    return list.length ? list : `${id}: none`
  },
})

/** A command for one record. The arguments after its id form a text, such as a reason. */
export const recordCommand = (
  work: (context: CommandContext, id: number, text: string) => void | Promise<void>,
  textExample = '',
): Command => ({
  usage: `12 ${textExample}`.trim(),
  async run(context, [id, ...args]) {
    const record = parseId(id)
    if (!textExample || args.every(isNumber)) refuseExtraArguments(args) // a number isn't a reason, but a second record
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

/** An operator who names two records would otherwise assume that both were processed. */
export function refuseExtraArguments([arg]: string[]): void {
  if (arg !== undefined) throw new UsageError(`"${arg}" is one argument too many: nothing was done.`)
}

import type { Context } from '../context'
import type { TransitionContext } from '../services/orders/transitions'

/** Dependencies of the admin commands, which run in a process of their own. */
export interface CommandContext extends TransitionContext, Pick<Context, 'sendText'> {
  /** Key for signed URLs. */
  secret: string
  dataDir: string
  appUrl: string
  /**
   * Asks the operator whether the command should go on, and otherwise throws. `change` continues the command's name:
   * 'tour 12 "法兰克福" by 林小舟 (7)'.
   */
  confirm: (change: string) => void | Promise<void>
}

/** An admin command. `run` gets the arguments after its name, and returns rows to print, or what it has changed. */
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
    return rows(context, record)
  },
})

interface RecordCommand {
  /** Describes the record, so that the operator notices a wrong number. Throws if there is none. */
  describe: (context: CommandContext, id: number) => string
  work: (context: CommandContext, id: number, reason: string) => void | Promise<void>
  /** The reason that the affected user reads if the operator gives none. Without it, the command has no reason. */
  reason?: string
  /** Id of the record with this number, if it has numbers of other kinds, too. */
  findId?: (context: CommandContext, number: number) => number
}

/** A command that changes one record, after the operator has confirmed what it is about. */
export const recordCommand = ({ describe, work, reason, findId }: RecordCommand): Command => ({
  usage: reason ? '12 "why"' : '12',
  async run(context, [number, ...args]) {
    const id = findId ? findId(context, parseId(number)) : parseId(number)
    if (!reason || args.every(isNumber)) refuseExtraArguments(args) // a number isn't a reason, but a second record
    const text = args.join(' ') || reason
    const change = describe(context, id) + (text ? `, because: ${text}` : '')
    await context.confirm(change)
    await work(context, id, text ?? '')
    return change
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

/*
 * Defines the operator commands that act on a single user's account. Each one resolves its first
 * argument to a user id and refuses surplus arguments before it does any work. The phone change
 * and the deletion also wait for the operator's confirmation, while the copy starts at once.
 */
import { isPhone } from '#shared/contacts'
import { assignPhone, unusedAccountWith } from '../services/accounts/credentials'
import { copyUserData } from '../services/accounts/dataCopy'
import { deleteAccount } from '../services/accounts/deletion'
import { describeUser, userIdOf } from '../services/recordDescriptions'
import { type Commands, parseId, recordCommand, refuseExtraArguments, UsageError } from './command'
import { serverContextOf } from './serverContext'

/** Commands for requests of users: a new phone number, a copy of their data, the deletion of their account. */
export const accounts: Commands = {
  phone: {
    usage: '12 13800000000 (or none)',
    async run(context, [id, number, ...extraArgs]) {
      const userId = userIdOf(context, parseId(id))
      if (number !== 'none' && !isPhone(number ?? ''))
        throw new UsageError('A phone number is missing, or "none".')
      refuseExtraArguments(extraArgs)
      const phone = number === 'none' ? null : number
      // Looked up before the confirmation, so that the operator reads which account will vanish,
      // as in "becomes 13800000001, whose unused account 5 is deleted".
      const unused = unusedAccountWith(context, userId, phone)
      const end = unused ? `, whose unused account ${unused} is deleted` : ''
      const change = `of ${describeUser(context, userId)}: becomes ${number}${end}`
      // A refusal throws here, before anything is assigned.
      await context.confirm(change)
      await assignPhone(serverContextOf(context), userId, phone)
      return change
    },
  },

  copy: {
    usage: '12 FOLDER',
    run(context, [id, folder, ...extraArgs]) {
      const userId = userIdOf(context, parseId(id))
      if (!folder) throw new UsageError('A folder is missing.')
      refuseExtraArguments(extraArgs)
      const user = describeUser(context, userId)
      copyUserData(serverContextOf(context), userId, folder)
      return `of ${user}: open ${folder}/index.html`
    },
  },

  'delete account': recordCommand({
    describe: describeUser,
    // Returning the result lets `recordCommand` await the deletion before it reports success.
    work: (context, id) => deleteAccount(serverContextOf(context), id, false),
    findId: userIdOf,
  }),
}

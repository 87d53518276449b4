/*
 * Backs up the server's data folder into the folder that the operator names, without asking for
 * confirmation.
 */
import { backUp } from '../db/backup'
import { type Commands, UsageError, refuseExtraArguments } from './command'

export const backup: Commands = {
  backup: {
    usage: 'FOLDER',
    async run({ dataDir }, [folder, ...extraArgs]) {
      if (!folder) throw new UsageError('A folder is missing.')
      refuseExtraArguments(extraArgs)
      await backUp(dataDir, folder)
      return `to ${folder}`
    },
  },
}

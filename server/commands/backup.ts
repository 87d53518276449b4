import { backUp } from '../db/backup'
import { type Commands, UsageError, refuseExtraArguments } from './command'

export const backup: Commands = {
  backup: {
    asks: 'FOLDER',
    async run({ dataDir }, [folder, ...others]) {
      if (!folder || folder.startsWith('-')) throw new UsageError('A folder is missing.')
      refuseExtraArguments(others)
      await backUp(dataDir, folder)
      return `to ${folder}: done`
    },
  },
}

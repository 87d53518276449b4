import { backUp } from '../db/backup'
import { type Commands, Misused, refuseMore } from './command'

export const backup: Commands = {
  backup: {
    asks: 'FOLDER',
    async run({ dataDir }, [folder, ...others]) {
      if (!folder || folder.startsWith('-')) throw new Misused('A folder is missing.')
      refuseMore(others)
      await backUp(dataDir, folder)
      return `to ${folder}: done`
    },
  },
}

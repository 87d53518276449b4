import { backUp } from '../db/backup'
import { type Commands, Misused } from './command'

export const backup: Commands = {
  backup: {
    asks: 'FOLDER',
    async run({ dataDir }, [folder, ...others]) {
      if (!folder || others.length) throw new Misused()
      await backUp(dataDir, folder)
      return `to ${folder}: done`
    },
  },
}

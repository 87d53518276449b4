import { rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Context } from '../context'
import { FILE_KEY } from '../http/media'

export function removeFile({ db, filesDir }: Context, key: string): void {
  if (!FILE_KEY.test(key)) return
  db.run('DELETE FROM files WHERE key = ?', key)
  rmSync(join(filesDir, key), { force: true })
}

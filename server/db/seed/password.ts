import { randomInt } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Context } from '../../context'
import { hashPassword } from '../../services/secrets'
import { restrictFile } from '../filePermissions'
import { ACCOUNT_IDS } from './people'

const DEMO_ACCOUNTS = 'id <= ? AND phone IS NOT NULL'

/**
 * Returns the password of the demo accounts, and sets it if it has changed: the one from the settings, else the last
 * one, which is stored in a file, else a random one.
 */
export async function demoPassword({ db }: Context, dataDir: string, configured: string): Promise<string> {
  const path = join(dataDir, 'demo-password.txt')
  restrictFile(path)
  const storedPassword = readFileSync(path, 'utf8')
  const password = configured || storedPassword || `zhou-${randomInt(100_000, 1_000_000)}`
  // After the database was deleted, the file still exists, but the new accounts have no password yet.
  const isSet = db.value(
    `SELECT 1 FROM users WHERE ${DEMO_ACCOUNTS} AND password IS NOT NULL`,
    ACCOUNT_IDS.lastAuthor,
  )
  if (password === storedPassword && isSet) return password

  db.run(
    `UPDATE users SET password = ? WHERE ${DEMO_ACCOUNTS}`,
    await hashPassword(password),
    ACCOUNT_IDS.lastAuthor,
  )
  writeFileSync(path, password)
  return password
}

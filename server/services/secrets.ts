import { createHash, createHmac, randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import type { Database } from '../db/database'

const deriveKey = promisify<string, Buffer, number, Buffer>(scrypt)

export const sha256 = (text: string): string => createHash('sha256').update(text).digest('hex')

export const randomToken = (): string => randomBytes(32).toString('hex')

/** The server's signing key. It is stored, so that signed URLs survive a restart. */
export function ownSecret(db: Database): string {
  db.run("INSERT OR IGNORE INTO config(key, value) VALUES('secret', ?)", randomToken())
  return db.value<string>("SELECT value FROM config WHERE key = 'secret'")!
}

export const signature = (secret: string, text: string): string =>
  createHmac('sha256', secret).update(text).digest('base64url')

export function constantTimeEqual(one: string, other: string): boolean {
  return timingSafeEqual(Buffer.from(sha256(one)), Buffer.from(sha256(other)))
}

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  return `${salt.toString('hex')}:${(await deriveKey(password, salt, 32)).toString('hex')}`
}

/** Prevents timing attacks: takes equally long if there is no account or password. */
export async function passwordMatches(password: string, stored: string | null | undefined): Promise<boolean> {
  const [salt, hash] = (stored ?? `${'0'.repeat(32)}:`).split(':')
  const derived = await deriveKey(password, Buffer.from(salt, 'hex'), 32)
  return constantTimeEqual(derived.toString('hex'), hash)
}

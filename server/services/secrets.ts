import { createHash, createHmac, randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import type { Database } from '../db/database'
import { FairQueue } from '../http/fairQueue'
import { fail } from '../http/reply'

const scryptAsync = promisify<string, Buffer, number, Buffer>(scrypt)

/**
 * Hashing a password takes a thread for some 50 ms, and there are four, which also read files and compress replies.
 * Two of them are always left for that, however many logins arrive.
 */
const hashQueue = new FairQueue(2)

/** Waiting logins per IP address: a whole exhibition hall may share one. The last of them waits for some seconds. */
const MAX_WAITING = 100

/** Refuses a login at once when too many others of `who`, an IP address or user, are waiting. */
export function requireShortHashQueue(who: string | number): void {
  if (hashQueue.countWaiting(who) >= MAX_WAITING) fail(429, '登录的人太多，请稍后再试，或改用验证码登录')
}

async function deriveKey(who: string | number, password: string, salt: Buffer): Promise<string> {
  const release = await hashQueue.acquire(who)
  try {
    return (await scryptAsync(password, salt, 32)).toString('hex')
  } finally {
    release()
  }
}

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

/** The user or IP address `who` takes its turn among those whose passwords are hashed. */
export async function hashPassword(password: string, who: string | number = ''): Promise<string> {
  const salt = randomBytes(16)
  return `${salt.toString('hex')}:${await deriveKey(who, password, salt)}`
}

/** Prevents timing attacks: takes equally long if there is no account or password. */
export async function passwordMatches(
  password: string,
  stored: string | null | undefined,
  who: string | number,
): Promise<boolean> {
  const [salt, hash] = (stored ?? `${'0'.repeat(32)}:`).split(':')
  return constantTimeEqual(await deriveKey(who, password, Buffer.from(salt, 'hex')), hash)
}

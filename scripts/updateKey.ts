import { createPrivateKey, createPublicKey, generateKeyPairSync, type KeyObject } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

const FILE = join(process.env.DATA_DIR || 'data', 'update-key.pem')

/** The makers' key that signs update packages; made at the first build, since apps take packages of this key alone. */
export function privateKey(): KeyObject {
  if (existsSync(FILE)) return createPrivateKey(readFileSync(FILE))

  const { privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  mkdirSync(dirname(FILE), { recursive: true })
  writeFileSync(FILE, privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600 })
  return privateKey
}

/** What the built app checks a package with. */
export function publicKey(key: KeyObject = privateKey()): string {
  return createPublicKey(key).export({ type: 'spki', format: 'der' }).toString('base64')
}

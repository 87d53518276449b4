import { createPrivateKey, createPublicKey, generateKeyPairSync } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** Key that signs update packages, created by the first build. Apps only accept packages signed with it. */
export function privateKey({ DATA_DIR } = process.env) {
  const folder = DATA_DIR || 'data'
  const file = join(folder, 'update-key.pem')
  if (existsSync(file)) return createPrivateKey(readFileSync(file))

  const { privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  mkdirSync(folder, { recursive: true })
  writeFileSync(file, privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600 })
  return privateKey
}

/** The app verifies packages with this key. */
export const publicKey = (key = privateKey()) =>
  createPublicKey(key).export({ type: 'spki', format: 'der' }).toString('base64')

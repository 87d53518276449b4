import { createPrivateKey, createPublicKey, generateKeyPairSync } from 'node:crypto'
import { existsSync, linkSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/** Key that signs update packages, created by the first build. Apps only accept packages signed with it. */
export function privateKey({ DATA_DIR } = process.env) {
  const folder = DATA_DIR || 'data'
  const file = join(folder, 'update-key.pem')
  if (!existsSync(file)) createKey(file)
  return createPrivateKey(readFileSync(file))
}

/** If commands start together, the first one's key stays, and all use that. */
function createKey(file) {
  const { privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const ownFile = `${file}.${process.pid}`
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(ownFile, privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600 })
  try {
    linkSync(ownFile, file) // fails if the file exists
  } catch ({ code }) {
    if (code !== 'EEXIST') renameSync(ownFile, file) // on file systems that have no hard links
  }
  rmSync(ownFile, { force: true })
}

/** The app verifies packages with this key. */
export const publicKey = (key = privateKey()) =>
  createPublicKey(key).export({ type: 'spki', format: 'der' }).toString('base64')

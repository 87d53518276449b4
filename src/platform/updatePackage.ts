/*
 * Unpacks an app update and hands it on only if its checks pass; a failed check throws an
 * `InstallError`. `openPackage` reads the archive twice: first the manifest and its signature,
 * then, once signature, app id and version have passed, the files that the manifest lists. The
 * signature covers only the manifest's bytes; the hashes in it extend that to the files.
 */
import { unpack } from './archive'
import { PlatformError } from './errors'
import { addressOf, pathOf } from './serviceWorker/address'
import { type FileHashes, hashOf } from './serviceWorker/releases'

/** "manifest.json" of an update package. "manifest.sig" contains the signature of its bytes. */
export interface Manifest {
  appid: string
  version: { name: string; code: number }
  files: FileHashes
}

const ERROR_CODES = {
  broken: 1,
  older: 2,
  'of another app': 3,
  'no room': 4,
  'no such file': -4,
  'not newer': -1205,
} as const

/** The reason why a package was not installed. The app has a message for each `code`. */
export class InstallError extends PlatformError {
  readonly code: number

  constructor(fault: keyof typeof ERROR_CODES, detail?: string) {
    super('installPackage', detail ? `${fault}: ${detail}` : fault)
    this.code = ERROR_CODES[fault]
  }
}

export interface RunningApp {
  appid: string
  code: number
  /** The publisher's public key (ECDSA P-256, SPKI in base64). Without it nothing is installed. */
  key: string
}

/** Unpacks and verifies an update package: signature, app id, version and file hashes. */
export async function openPackage(
  archive: Blob,
  app: RunningApp,
): Promise<{ manifest: Manifest; files: Map<string, Uint8Array<ArrayBuffer>> }> {
  // Only entries in `names` are asked for, so what the archive holds beyond the manifest's list
  // isn't part of the update.
  const unpackFiles = (names: Set<string>) =>
    unpack(archive, (name) => names.has(name)).catch((error: PlatformError) => {
      throw new InstallError('broken', error.errMsg)
    })

  const head = await unpackFiles(new Set(['manifest.json', 'manifest.sig']))
  const text = head.get('manifest.json')
  const signature = head.get('manifest.sig')
  if (!text || !signature) throw new InstallError('broken', 'no signed manifest')
  // Verified on the raw bytes, before parsing: text that is parsed and serialized again may differ
  // and no longer match the signature.
  if (!(await isSigned(text, signature, app.key)))
    throw new InstallError('broken', 'not signed by the makers')

  const manifest = JSON.parse(new TextDecoder().decode(text)) as Manifest
  if (manifest.appid !== app.appid) throw new InstallError('of another app')
  // With 120 running, 119 is older, 120 is not newer and 121 goes on.
  if (manifest.version.code < app.code) throw new InstallError('older')
  if (manifest.version.code === app.code) throw new InstallError('not newer')

  const names = Object.keys(manifest.files)
  if (!names.includes('index.html')) throw new InstallError('broken', 'no start page')
  const files = await unpackFiles(new Set(names))
  for (const name of names) {
    const file = files.get(name)
    if (!staysInside(name)) throw new InstallError('broken', 'a name leaves the package')
    if (!file || (await hashOf(file)) !== manifest.files[name])
      throw new InstallError('broken', `${name} is damaged`)
  }
  return { manifest, files }
}

async function isSigned(text: BufferSource, signature: BufferSource, key: string): Promise<boolean> {
  if (!key) return false
  const algorithm = { name: 'ECDSA', namedCurve: 'P-256', hash: 'SHA-256' }
  const publicKey = await crypto.subtle.importKey('spki', fromBase64(key), algorithm, false, ['verify'])
  // Web Crypto expects an ECDSA signature as two raw 32-byte numbers in a row, 64 bytes for this
  // curve, not as DER.
  return crypto.subtle.verify(algorithm, publicKey, signature, text)
}

/**
 * A name must come back unchanged from the way to an address and back; one that differs is
 * refused.
 */
const staysInside = (name: string): boolean => pathOf(addressOf(name)) === name

const fromBase64 = (text: string) => Uint8Array.from(atob(text), (character) => character.charCodeAt(0))

import { generateKeyPairSync, type KeyObject } from 'node:crypto'
import { cpSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { makePackage } from '../../scripts/updatePackage'
import { builtAppDir } from './ownServer'

export const newKey = (): KeyObject => generateKeyPairSync('ec', { namedCurve: 'P-256' }).privateKey

/** Returns a function that packs the built app as a newer version, with `data-later` in `index.html`. */
export function newerPackager(key: KeyObject, changeHtml: (html: string) => string = (html) => html) {
  const folder = mkdtempSync(join(tmpdir(), 'later-'))
  cpSync(builtAppDir, folder, { recursive: true })
  const html = readFileSync(join(folder, 'index.html'), 'utf8')
  writeFileSync(join(folder, 'index.html'), changeHtml(html.replace('<html', '<html data-later')))
  return (code = 9999, signedWith = key) =>
    Buffer.from(makePackage(folder, { appid: 'baizhouji', version: { name: 'later', code } }, signedWith))
}

/** Number of bytes to corrupt: more than the headers between two files, where a fault could go unnoticed. */
const CORRUPT_BYTES = 256

export function corruptPackage(archive: Uint8Array): Uint8Array {
  const middle = archive.length >> 1
  return archive.map((byte, i) => (i >= middle && i < middle + CORRUPT_BYTES ? byte ^ 1 : byte))
}

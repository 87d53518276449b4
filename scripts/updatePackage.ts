import { type KeyObject, sign } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { zipSync } from 'fflate'
import { builtFileHashes } from './builtFiles.ts'

/** Packs the app in `folder` as a signed update: its files, a manifest with their hashes, and its signature. */
export function makePackage(
  folder: string,
  about: { appid: string; version: { name: string; code: number } },
  key: KeyObject,
): Uint8Array<ArrayBuffer> {
  const files = builtFileHashes(folder)
  const manifest = Buffer.from(JSON.stringify({ ...about, files }))
  return zipSync({
    'manifest.json': manifest,
    'manifest.sig': sign('sha256', manifest, { key, dsaEncoding: 'ieee-p1363' }),
    ...Object.fromEntries(Object.keys(files).map((name) => [name, readFileSync(join(folder, name))])),
  })
}

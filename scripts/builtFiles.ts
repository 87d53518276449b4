import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { join, sep } from 'node:path'

export const sha256Base64 = (data: string | Buffer) => createHash('sha256').update(data).digest('base64')

/** Hashes of the built app's files, without source maps and the service worker, which always comes from the server. */
export function builtFileHashes(folder: string): Record<string, string> {
  return Object.fromEntries(
    readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map((entry) =>
        join(entry.parentPath, entry.name)
          .slice(folder.length + 1)
          .split(sep)
          .join('/'),
      )
      .filter((name) => !name.startsWith('.') && !name.endsWith('.map') && name !== 'app-worker.js')
      .sort()
      .map((name) => [name, sha256Base64(readFileSync(join(folder, name)))]),
  )
}

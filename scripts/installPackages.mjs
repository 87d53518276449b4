// Uses only Node's own modules, since packages may not be installed yet.
import { createHash } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { hasContent } from './hasContent.mjs'
import { withLock } from './lock.mjs'
import { exitWithError, run } from './processes.mjs'

/** Installs the packages if the lock file or Node's version has changed. */
export async function installPackages() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 19))
    exitWithError(`柏舟集 needs Node 20.19 or later; this is ${process.versions.node}.`)

  const wanted = createHash('sha256')
    .update(readFileSync('package-lock.json'))
    .update(process.version)
    .digest('hex')
  const marker = join('node_modules', '.installed')
  if (hasContent(marker, wanted)) return
  await withLock(async (lock) => {
    if (hasContent(marker, wanted)) return // installed by the command that held the lock before
    await install(lock)
    writeFileSync(marker, wanted)
  })
}

async function install(lock) {
  console.log('Installing packages …')
  const options = {
    // Interrupted, npm would wait a minute for its compilers. As a process group, all are killed at once.
    detached: true,
    // npm inherits the lock. It keeps running if this process is killed, and a second npm would fail.
    stdio: ['inherit', 'inherit', 'inherit', lock],
  }
  const code = await run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {}, options)
  if (code === 127) exitWithError('npm was not found; it comes with Node.')
  if (code)
    exitWithError(
      'The packages could not be installed: see the lines above (the database needs python3, make and a C++ compiler where no ready build exists).',
    )
}

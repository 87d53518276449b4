// Uses only Node's own modules, since packages may not be installed yet.
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { folderError } from '../server/startupChecks.mjs'
import { hasContent } from './hasContent.mjs'
import { withLock } from './lock.mjs'
import { exitWithError, runTool } from './processes.mjs'
import { settings } from './settings.mjs'
import { privateKey, publicKey } from './updateKey.mjs'

const HOUR_MS = 3600_000

/** Hash of all files below these paths, by size and modification time. */
function fingerprint(paths) {
  const hash = createHash('sha256')
  const add = (path) => {
    const info = statSync(path)
    if (info.isDirectory())
      readdirSync(path)
        .sort()
        .forEach((name) => add(join(path, name)))
    else hash.update(`${path} ${info.size} ${info.mtimeMs}\n`)
  }
  paths.filter((path) => existsSync(path)).forEach(add)
  return hash.digest('hex')
}

/** Settings that become part of the build. They include the public key with which apps verify updates. */
export function buildSettings(env) {
  const builtInSettings = Object.entries(env).filter(([name]) => /^(VITE|OPERATOR)_/.test(name))
  return { VITE_UPDATE_KEY: publicKey(privateKey(env)), ...Object.fromEntries(builtInSettings.sort()) }
}

/** Marks a complete build, with the hash of its sources and settings. */
const SOURCE_HASH_FILE = '.made-of'

/** Holds the previous build for the moment in which the new one replaces it. */
const PREVIOUS_BUILD = '.cache/former'

/**
 * Builds the app into `dist/` if sources or settings have changed, and returns the exit code. `before` runs only before
 * a build.
 */
export async function buildApp(before = async () => {}) {
  const env = settings()
  const error = folderError(env.DATA_DIR || 'data') // the folder contains the update key, which is built in
  if (error) exitWithError(error)
  const builtInSettings = buildSettings(env)
  const files = fingerprint([
    'src',
    'shared',
    'public',
    'scripts',
    'index.html',
    'vite.config.ts',
    'package.json',
    'package-lock.json',
  ])
  const sources = createHash('sha256')
    .update(JSON.stringify([files, builtInSettings]))
    .digest('hex')
  const isBuilt = () => hasContent(join('dist', SOURCE_HASH_FILE), sources)
  if (isBuilt()) return 0
  return withLock(async () => {
    // Restores the previous build, if a build was killed while replacing it.
    if (!existsSync('dist') && existsSync(PREVIOUS_BUILD)) renameSync(PREVIOUS_BUILD, 'dist')
    return isBuilt() ? 0 : build(sources, builtInSettings, before)
  })
}

async function build(sources, builtInSettings, before) {
  await before()
  console.log('Building the app …')
  const next = newBuildFolder()
  // Without `--bypass-lock`, Vite refuses to build while the build of a killed command is still running.
  const options = ['--outDir', next, '--logLevel', 'error', '--bypass-lock']
  const code = await runTool('vite', ['build', ...options], builtInSettings)
  if (code) return code
  writeFileSync(join(next, SOURCE_HASH_FILE), sources)
  rmSync(PREVIOUS_BUILD, { recursive: true, force: true })
  if (existsSync('dist')) renameSync('dist', PREVIOUS_BUILD) // a running server lacks its app only for this moment
  renameSync(next, 'dist')
  rmSync(PREVIOUS_BUILD, { recursive: true, force: true })
  return 0
}

/** Returns a new folder for a build, and deletes those of builds interrupted over an hour ago. */
function newBuildFolder() {
  mkdirSync('.cache', { recursive: true })
  for (const name of readdirSync('.cache').filter((name) => name.startsWith('next-'))) {
    const path = join('.cache', name)
    const isOld = statSync(path, { throwIfNoEntry: false })?.mtimeMs < Date.now() - HOUR_MS
    if (isOld) rmSync(path, { recursive: true, force: true })
  }
  return join('.cache', `next-${process.pid}`)
}

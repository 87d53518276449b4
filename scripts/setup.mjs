// Steps that the other scripts share: install the packages, build the app, find a browser for the tests. Each step is
// skipped if its result is up to date. Uses only Node's own modules, since packages may not be installed yet.
import { execFileSync, spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import {
  accessSync,
  constants,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import util from 'node:util' // `{ parseEnv }` would fail in old versions of Node, before `installPackages` refuses them
import { folderError } from '../server/startupChecks.mjs'
import { withLock } from './lock.mjs'
import { privateKey, publicKey } from './updateKey.mjs'

const root = fileURLToPath(new URL('..', import.meta.url))
process.chdir(root)
const parentPid = process.ppid
const HOUR_MS = 3600_000

const children = new Set()
/** The signal that interrupted this process or a child. This process ends by it after all its children. */
let receivedSignal = ''

/** Settings from the environment, or else from the file ".env". */
export const settings = (file = '.env') => ({
  ...(existsSync(file) && util.parseEnv(readFileSync(file, 'utf8'))),
  ...process.env,
})

/** Exits with one sentence instead of a stack trace. */
export function exitWithError(sentence) {
  console.error(`\n${sentence}`)
  process.exit(1)
}

/**
 * Runs a program with its output shown, and resolves with its exit code. If it is interrupted, this process ends, too:
 * nothing continues with a partial result. `options` are those of `spawn`.
 */
export function run(command, args, env = {}, options = {}) {
  return new Promise((resolve) => {
    const child = spawn(command, args, { stdio: 'inherit', env: { ...process.env, ...env }, ...options })
    children.add(child)
    const interrupt = (signal) => {
      receivedSignal = signal
      if (options.detached) process.kill(-child.pid, 'SIGKILL')
      else child.kill('SIGINT') // with other signals, the browser tests leave their servers running
    }
    process.on('SIGINT', interrupt).on('SIGTERM', interrupt)
    // npm sends a signal only to the shell that started this process, which ends without passing it on. So the end of
    // the parent counts as a signal.
    const watch = setInterval(() => {
      if (process.ppid === parentPid) return
      clearInterval(watch)
      interrupt('SIGTERM')
    }, 500)
    const end = (code, signal) => {
      clearInterval(watch)
      process.off('SIGINT', interrupt).off('SIGTERM', interrupt)
      children.delete(child)
      if (['SIGINT', 'SIGTERM'].includes(signal)) receivedSignal ||= signal // Ctrl-C may reach the child first
      if (!receivedSignal) resolve(code ?? 1)
      else if (!children.size) exitWithSignal(receivedSignal)
    }
    child.on('error', () => end(127))
    child.on('exit', end)
  })
}

/** Ends this process by the signal itself, so that the caller sees the interruption. */
function exitWithSignal(signal) {
  console.error('Stopped.')
  process.removeAllListeners(signal)
  process.kill(process.pid, signal)
}

/** Runs a command-line tool of the installed packages. */
export const runTool = (name, args, env) => run(join('node_modules', '.bin', name), args, env)

const hasContent = (name, value) => existsSync(name) && readFileSync(name, 'utf8') === value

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

function findOnPath(names) {
  for (const folder of (process.env.PATH ?? '').split(delimiter))
    for (const name of names) {
      const path = join(folder, name)
      try {
        accessSync(path, constants.X_OK)
        return path
      } catch {
        // not in this folder
      }
    }
}

/** The headless shell comes first: it takes a fifth less processor time. */
const BROWSERS = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
]

/** Path of an installed Chromium, or undefined. */
export async function findBrowser() {
  const { chromium } = await import('@playwright/test')
  const playwrightBrowser = chromium.executablePath()
  return (
    process.env.CHROMIUM ||
    findOnPath(BROWSERS) ||
    (existsSync(playwrightBrowser) ? playwrightBrowser : undefined)
  )
}

/** Returns the Chromium for the browser tests, and installs one if there is none. */
export async function ensureBrowser() {
  const found = await findBrowser()
  if (found) return found

  console.log('Installing Chromium …')
  if (process.getuid?.() === 0 && findOnPath(['apt-get'])) {
    const options = {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    }
    try {
      execFileSync('apt-get', ['update', '-qq'], options)
      execFileSync('apt-get', ['install', '-y', '-qq', BROWSERS[0], 'fonts-noto-cjk'], options)
    } catch {
      // `exitWithError` below says what to do
    }
  } else {
    await runTool('playwright', ['install', 'chromium'])
  }
  return (
    (await findBrowser()) ??
    exitWithError('No Chromium was found and none could be installed: install it, or name it in CHROMIUM.')
  )
}

/*
 * Runs the real build and start scripts as child processes, with fakes in place of npm and Vite,
 * and checks what signals, parallel commands and wrong settings leave behind. Each test copies the
 * scripts into a temporary project of its own. The fake npm installs the fake Vite, which writes
 * VITE_NAME into each of its files, so the content of `dist/` shows which build it came from.
 * Environment variables tell the fakes when to send a signal.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync, cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync } from 'node:fs'
import { renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

/**
 * Also the number of interrupted builds below, so that one of them stops before each file.
 */
const FILE_COUNT = 10

/**
 * Fake Vite that writes ten files. Before file `END_BEFORE`, it sends a signal to the process that called it, or with
 * `GROUP` to the whole process group.
 */
const BUILD_TOOL = `#!/usr/bin/env node
const { mkdirSync, writeFileSync } = require('node:fs')
const { VITE_NAME, END_BEFORE, SIGNAL, GROUP } = process.env
const folder = process.argv[process.argv.indexOf('--outDir') + 1]
mkdirSync(folder, { recursive: true })
for (let file = 0; file < ${FILE_COUNT}; file++) {
  if (String(file) === END_BEFORE) {
    process.kill(GROUP ? 0 : process.ppid, SIGNAL)
    if (SIGNAL !== 'SIGKILL') return setInterval(() => {}, 1000) // keeps running until a signal ends it
  }
  writeFileSync(folder + '/' + file, VITE_NAME)
}
`
/** Fake npm, which fails while another one installs. The first `KILLS` runs kill the command that called them. */
const NPM = `#!/bin/sh
mkdir installing || exit 1
echo >> installed
[ $(wc -l < installed) -gt \${KILLS:-0} ] || kill -KILL $PPID
sleep 0.2
mkdir -p node_modules/.bin && cp build-tool node_modules/.bin/vite
rmdir installing
`

/** Copies the real scripts into a project with a fake build. */
function project() {
  const folder = mkdtempSync(join(tmpdir(), 'baizhou-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  for (const name of ['scripts', 'server/startupChecks.mjs'])
    cpSync(name, join(folder, name), { recursive: true })
  // The install step hashes the lock file, so it must exist; the fake npm does not read it.
  writeFileSync(join(folder, 'package-lock.json'), '{}')
  mkdirSync(join(folder, 'bin'))
  // The fake npm is found because `bin` comes first in PATH. It copies build-tool to
  // node_modules/.bin/vite. Both are started as programs, so they need the executable bit.
  for (const [name, text] of [
    ['build-tool', BUILD_TOOL],
    ['bin/npm', NPM],
  ]) {
    writeFileSync(join(folder, name), text)
    chmodSync(join(folder, name), 0o755)
  }

  return {
    folder,
    /** Runs a script. Returns its output, and its exit code or signal. */
    async run(script: string, env: NodeJS.ProcessEnv) {
      // The separate group also protects the test runner: with GROUP, the fake Vite signals its
      // whole group, which would otherwise include the runner.
      const child = spawn(process.execPath, [join(folder, 'scripts', script)], {
        detached: true, // in a group of its own, as in a terminal
        env: {
          ...process.env,
          DATA_DIR: '',
          PATH: [join(folder, 'bin'), process.env.PATH].join(delimiter),
          ...env,
        },
      })
      let output = ''
      for (const stream of [child.stdout, child.stderr]) stream.on('data', (text) => (output += text))
      const [code, signal] = await once(child, 'close') // when its child processes have ended, too
      // The signal is null after a normal exit, so the result is either a name such as SIGKILL or
      // a number such as 0.
      return { output, exit: signal ?? code }
    },
    // Skips dot files such as the marker with the source hash. One entry per file means that a mix
    // of two builds would show as a mixed list.
    app: () =>
      readdirSync(join(folder, 'dist'))
        .filter((name) => !name.startsWith('.'))
        .map((name) => readFileSync(join(folder, 'dist', name), 'utf8')),
  }
}

const filesOf = (name: string): string[] => Array(FILE_COUNT).fill(name)

test('an interrupted build leaves the previous app complete, and the next build succeeds', async () => {
  const { folder, run, app } = project()
  const build = (env: NodeJS.ProcessEnv) => run('build.mjs', env)
  expect((await build({ VITE_NAME: 'old' })).exit).toBe(0)
  expect(app()).toEqual(filesOf('old'))

  const signals = [
    { SIGNAL: 'SIGINT', GROUP: '1' }, // Ctrl-C
    { SIGNAL: 'SIGTERM' },
    { SIGNAL: 'SIGKILL' },
  ]
  // All ten builds start at once and take turns through the lock, so some print a "Waiting" line,
  // which is removed before comparing. The signals rotate: files 0, 3, 6 and 9 get SIGINT, files
  // 1, 4 and 7 SIGTERM, the others SIGKILL.
  await Promise.all(
    Array.from({ length: FILE_COUNT }, async (_, file) => {
      const signal = signals[file % signals.length]
      const { output, exit } = await build({ VITE_NAME: 'new', END_BEFORE: String(file), ...signal })
      expect(exit).toBe(signal.SIGNAL)
      // SIGKILL cannot be caught, so the script has no chance to print "Stopped."
      expect(output.replace(/^Waiting .*\n/, '')).toBe(
        `Building the app …\n${exit === 'SIGKILL' ? '' : 'Stopped.\n'}`,
      )
      expect(app()).toEqual(filesOf('old'))
    }),
  )

  renameSync(join(folder, 'dist'), join(folder, '.cache/former')) // as if killed while replacing the build
  // VITE_NAME is part of the hash of a build. With "old", the restored build counts as up to date,
  // so nothing is built or printed.
  expect(await build({ VITE_NAME: 'old' })).toEqual({ output: '', exit: 0 })
  expect(app()).toEqual(filesOf('old'))

  await build({ VITE_NAME: 'new' })
  expect(app()).toEqual(filesOf('new'))
})

test.each([0, 1])(
  'commands that start together wait for each other, also when %i of them is killed',
  async (kills) => {
    const { run, app } = project()
    const build = () => run('build.mjs', { VITE_NAME: 'new', KILLS: String(kills) })
    const results = await Promise.all([build(), build(), build()])

    // With one kill, the first npm ends the command that called it before the install is marked as
    // done. Another command must install again, which gives two "Installing" lines. The app is
    // still built once, since the later commands find it up to date.
    expect(results.filter(({ exit }) => exit === 'SIGKILL')).toHaveLength(kills)
    expect(results.filter(({ exit }) => exit === 0)).toHaveLength(3 - kills)
    const lines = results.flatMap(({ output }) => output.split('\n'))
    expect(lines.filter((line) => line.startsWith('Installing'))).toHaveLength(1 + kills)
    expect(lines.filter((line) => line.startsWith('Building'))).toHaveLength(1)
    expect(app()).toEqual(filesOf('new'))
  },
)

test('after a command was killed, others that start together get the lock one at a time', async () => {
  const { folder, run } = project()
  const program = `
    import { setTimeout as delay } from 'node:timers/promises'
    import { withLock } from './lock.mjs'
    process.chdir(${JSON.stringify(folder)})
    if (process.env.IS_KILLED) await withLock(() => process.kill(process.pid, 'SIGKILL'))
    let holders = 0
    async function work() {
      console.log(++holders)
      await delay(10)
      holders--
    }
    await Promise.all([withLock(work), withLock(work), withLock(work)])`
  writeFileSync(join(folder, 'scripts/together.mjs'), program)
  // Both runs die while they hold the lock, so the last run starts after two holders that never
  // released it.
  for (const _killed of [1, 2]) expect((await run('together.mjs', { IS_KILLED: '1' })).exit).toBe('SIGKILL')
  const { output } = await run('together.mjs', {})
  // Each holder prints the count after adding itself. Two at the same time would print a 2.
  expect(output.replace(/^Waiting .*\n/gm, '')).toBe('1\n1\n1\n')
})

// The lock file is no folder and can't contain one, the address is from a range reserved for
// documentation, and the port is above 65535.
test.each([
  { DATA_DIR: 'package-lock.json' },
  { DATA_DIR: 'package-lock.json/data' },
  { HOST: '203.0.113.7' },
  { PORT: '80800' },
])('%o stops `npm start` with one sentence, before anything is built', async (setting) => {
  // Port 0 lets the system choose a free port, so a busy 8080 can't fail the cases that test
  // another setting.
  const { output, exit } = await project().run('start.mjs', { PORT: '0', ...setting })
  const [[name, value]] = Object.entries(setting)
  expect(exit).toBe(1)
  expect(output.replace('Installing packages …\n', '')).toMatch(new RegExp(`^\n${name}=${value} can't .*\n$`))
})

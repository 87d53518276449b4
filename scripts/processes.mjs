// Child processes of the scripts, and how signals end them. Uses only Node's own modules, since packages may not be
// installed yet.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

process.chdir(fileURLToPath(new URL('..', import.meta.url))) // all scripts use paths relative to the project
const parentPid = process.ppid

const children = new Set()
/** The signal that interrupted this process or a child. This process ends by it after all its children. */
let receivedSignal = ''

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

// Uses Node alone, since nothing else may be there yet.
import { once } from 'node:events'
import { mkdirSync, rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { setTimeout as delay } from 'node:timers/promises'

/** Relative to the project, since the path of a socket must be short. */
const SOCKET = '.cache/lock'
const RETRY_MS = 200

/**
 * A lock between the commands of this project: runs `work` once no other command holds it. It is a Unix socket, because
 * the system closes that with its process, even after SIGKILL: a dead command blocks nobody. `work` gets its file
 * descriptor; a program that inherits this holds the lock, too.
 */
export async function withLock(work) {
  const lock = createServer((caller) => caller.destroy())
  const listen = async () => {
    mkdirSync('.cache', { recursive: true })
    // Writable for all users: they have to connect to see whether a command of root still runs.
    await once(lock.listen({ path: SOCKET, writableAll: true }), 'listening')
  }
  let isTold = false
  while ((await faultOf(listen)) === 'EADDRINUSE') {
    if (await isDead()) {
      rmSync(SOCKET, { force: true })
      continue
    }
    if (!isTold) console.log('Waiting for another command, which installs or builds …')
    isTold = true
    await delay(RETRY_MS)
  }
  try {
    return await work(lock._handle?.fd) // a few file systems have no sockets: there it runs without a lock
  } finally {
    lock.close()
  }
}

async function isDead() {
  const caller = connect(SOCKET)
  const fault = await faultOf(() => once(caller, 'connect'))
  caller.on('error', () => {}).destroy()
  return fault === 'ECONNREFUSED'
}

const faultOf = (attempt) =>
  attempt().then(
    () => '',
    ({ code }) => code,
  )

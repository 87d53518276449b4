// Uses only Node's own modules, since packages may not be installed yet.
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { linkSync, mkdirSync, rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { setTimeout as delay } from 'node:timers/promises'

const RETRY_MS = 200

/**
 * A mutex between the commands of this project: runs `work` when no other command holds the lock. It is a Unix socket,
 * since the system closes that with its process, even after SIGKILL. `work` gets its file descriptor: a child process
 * that inherits it also holds the lock.
 *
 * A socket gets the lock's name ("lock-0") only after it listens, so one that refuses connections is dead. Its file
 * stays, and later commands use "lock-1": deleting the file could hit the new socket of another command.
 */
export async function withLock(work) {
  const socket = createServer((client) => client.destroy())
  const ownPath = `.cache/${randomUUID()}` // relative, since the path of a socket must be short
  let number = 0
  const name = () => `.cache/lock-${number}`
  await errorCodeOf(async () => {
    mkdirSync('.cache', { recursive: true })
    // Writable for all users, who must connect to find out whether a command of root is still running.
    await once(socket.listen({ path: ownPath, writableAll: true }), 'listening')
  })
  let hasLogged = false
  let errorCode
  while ((errorCode = await errorCodeOf(async () => linkSync(ownPath, name()))) === 'EEXIST') {
    if (await isDead(name())) {
      number++
      continue
    }
    if (!hasLogged) console.log('Waiting for another command, which installs or builds …')
    hasLogged = true
    await delay(RETRY_MS)
  }
  try {
    return await work(socket._handle?.fd) // without a lock on file systems that have no sockets
  } finally {
    if (!errorCode) rmSync(name(), { force: true })
    socket.close()
  }
}

async function isDead(name) {
  const client = connect(name)
  const errorCode = await errorCodeOf(() => once(client, 'connect'))
  client.on('error', () => {}).destroy()
  return errorCode === 'ECONNREFUSED'
}

const errorCodeOf = (attempt) =>
  attempt().then(
    () => '',
    ({ code }) => code,
  )

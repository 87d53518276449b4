// Uses Node alone, since nothing else may be there yet.
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { linkSync, mkdirSync, rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { setTimeout as delay } from 'node:timers/promises'

const RETRY_MS = 200

/**
 * A lock between the commands of this project: runs `work` once no other command holds it. It is a Unix socket, because
 * the system closes that with its process, even after SIGKILL: a dead command blocks nobody. `work` gets its file
 * descriptor; a program that inherits this holds the lock, too.
 *
 * A socket gets the name of the lock only when it listens already, so one that refuses a connection is dead. Its name
 * stays, and the others go on to the next number: a command that removed it could hit the new socket of another one.
 */
export async function withLock(work) {
  const socket = createServer((client) => client.destroy())
  const ownPath = `.cache/${randomUUID()}` // relative to the project, since the path of a socket must be short
  let number = 0
  const name = () => `.cache/lock-${number}`
  await errorCodeOf(async () => {
    mkdirSync('.cache', { recursive: true })
    // Writable for all users: they have to connect to see whether a command of root still runs.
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
    return await work(socket._handle?.fd) // a few file systems have no sockets: there it runs without a lock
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

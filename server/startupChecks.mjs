// Checks of the data folder and the address. Uses only Node's own modules, since scripts run them before the build.
import { once } from 'node:events'
import { accessSync, constants, mkdirSync } from 'node:fs'
import { createServer } from 'node:net'

/** Creates the data folder if needed. Returns an error message if it can't be used. */
export function folderError(folder) {
  try {
    mkdirSync(folder, { recursive: true })
    accessSync(folder, constants.R_OK | constants.W_OK | constants.X_OK)
  } catch ({ message }) {
    return `DATA_DIR=${folder} can't hold the data (${message}): it should be a folder that this user may write.`
  }
}

/** Returns an error message if the server can't listen at this address. */
export async function addressError(host, port) {
  const trial = createServer((socket) => socket.destroy())
  try {
    await once(trial.listen({ host, port }), 'listening')
  } catch (error) {
    return listenError(error, host, port)
  }
  await once(trial.close(), 'close')
}

/** Explains why listening at an address has failed. */
export function listenError(error, host, port) {
  const { code, message } = error
  if (code === 'EADDRINUSE')
    return `Port ${port} is taken. If 柏舟集 is already running, stop it first; if it is another program, choose another port: PORT=8081 npm start`
  if (code === 'EACCES') return `This user may not open port ${port}. Choose another one: PORT=8081 npm start`
  if (code === 'ERR_SOCKET_BAD_PORT')
    return `PORT=${port} can't be right: it should be a number such as 8080.`
  return `HOST=${host} can't be right (${message}): it should be localhost, or 0.0.0.0 to let other machines in.`
}

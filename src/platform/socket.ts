import { PlatformError } from './errors'

const CONNECT_TIMEOUT_MS = 60000

export interface SocketEvents {
  open(): void
  message(data: string | ArrayBuffer): void
  close(): void
  error(error: PlatformError): void
}

export interface Socket {
  /** Throws unless the socket is open. */
  send(text: string): void
  /** After this the socket only reports `close`, so it can't disturb its successor. */
  close(): void
}

/** Opens a WebSocket. Throws if the browser rejects the URL. */
export function connectSocket(url: string, on: SocketEvents): Socket {
  const socket = create(url)
  let isClosing = false

  const fail = (reason: string) => {
    if (!isClosing) on.error(new PlatformError('connectSocket', reason))
  }
  const close = () => {
    isClosing = true
    socket.close()
  }
  const connectTimer = setTimeout(() => {
    fail('timeout')
    close()
  }, CONNECT_TIMEOUT_MS)

  socket.binaryType = 'arraybuffer'
  socket.onopen = () => {
    clearTimeout(connectTimer)
    if (!isClosing) on.open()
  }
  socket.onmessage = (event) => {
    if (!isClosing) on.message(event.data)
  }
  socket.onerror = () => fail('connection lost')
  socket.onclose = () => {
    clearTimeout(connectTimer)
    on.close()
  }

  return {
    send(text) {
      if (socket.readyState !== WebSocket.OPEN) throw new PlatformError('sendSocket', 'not open')
      socket.send(text)
    },
    close,
  }
}

function create(url: string): WebSocket {
  try {
    return new WebSocket(url)
  } catch {
    throw new PlatformError('connectSocket', 'not supported')
  }
}

import { MINUTE_MS } from '#shared/durations'
import { PlatformError } from './errors'
import { sendXhr } from './xhr'
import * as files from './files'
import type { HttpReply } from './network'

const SILENCE_MS = MINUTE_MS
/** A phone that sleeps for longer than a look has not heard the silence. */
const LOOKS = 4

/** A running upload or download; after `abort` it rejects with the reason "abort". */
export interface Transfer<T> extends Promise<T> {
  abort(): void
}

export interface Upload {
  url: string
  /** The local file. */
  path: string
  /** The form field that carries it; "file" unless given. */
  name?: string
  fields?: Record<string, string>
  headers?: Record<string, string>
  /** In ms: so long may the line stand still. However slow it is, what advances arrives. */
  timeout?: number
  credentials?: boolean
  onProgress?: (progress: { percent: number; sent: number; total: number }) => void
}

/** Sends a local file as a form. The reply's data stays text. */
export function upload({
  path,
  name,
  fields,
  timeout = SILENCE_MS,
  onProgress,
  ...settings
}: Upload): Transfer<HttpReply> {
  return transfer(async (signal) => {
    const [file, info] = await Promise.all([files.read(path), files.info(path)])
    const form = new FormData()
    for (const [field, value] of Object.entries(fields ?? {})) form.append(field, value)
    form.append(name ?? 'file', file, info.name) // last: object stores ignore what follows the file

    const line = guardedLine(signal, timeout)
    try {
      const { status, headers, body } = await sendXhr('upload', {
        ...settings,
        method: 'POST',
        body: form,
        timeout: 0,
        signal: line.signal,
        onSent({ loaded, total }) {
          line.heard()
          onProgress?.({ percent: percentOf(loaded, total), sent: loaded, total })
        },
      })
      return { status, headers, data: body }
    } catch (error) {
      throw line.isSilent() ? new PlatformError('upload', 'timeout') : error
    } finally {
      line.close()
    }
  })
}

export interface Download {
  url: string
  headers?: Record<string, string>
  /** In ms: so long may the server say nothing. */
  timeout?: number
  onProgress?: (progress: { percent: number; received: number; total: number }) => void
}

export interface Downloaded {
  status: number
  headers: Record<string, string>
  /** A temporary file holding the reply's body, whatever the status. */
  path: string
}

export function download(settings: Download): Transfer<Downloaded> {
  return transfer((signal) => (files.hasFolder() ? toFolder(settings, signal) : toMemory(settings, signal)))
}

/** Writes the body as it arrives: films are longer than a phone's memory. */
async function toFolder(
  { url, headers, timeout = SILENCE_MS, onProgress }: Download,
  signal: AbortSignal,
): Promise<Downloaded> {
  const line = guardedLine(signal, timeout)
  try {
    const { ok, status, headers: names, body } = await fetch(url, { headers, signal: line.signal })
    const isPacked = names.has('content-encoding') // then its length says nothing about the file
    const total = isPacked ? 0 : Number(names.get('content-length'))
    let received = 0
    const count = new TransformStream<Uint8Array, Uint8Array>({
      transform(part, out) {
        line.heard()
        received += part.length
        if (ok) onProgress?.({ percent: percentOf(received, total), received, total }) // an error page is no part of it
        out.enqueue(part)
      },
    })
    const stream = (body ?? new Blob().stream()).pipeThrough(count)
    const incoming = { stream, type: names.get('content-type') ?? '', size: total || undefined }
    const path = await files.saveStream(incoming, fileNameOf(url))
    return { status, headers: Object.fromEntries(names), path }
  } catch (error) {
    if (signal.aborted) throw new PlatformError('download', 'abort')
    if (line.isSilent()) throw new PlatformError('download', 'timeout')
    throw new PlatformError('download', (error as Error).name === 'TypeError' ? 'no reply' : 'no room')
  } finally {
    line.close()
  }
}

/** A signal that ends with `signal`, or when nothing has been heard for so long. */
function guardedLine(signal: AbortSignal, silenceMs: number) {
  const controller = new AbortController()
  const end = () => controller.abort()
  if (signal.aborted) end()
  signal.addEventListener('abort', end)
  let silentLooks = 0
  const timer = setInterval(() => {
    silentLooks += 1
    if (silentLooks === LOOKS) end()
  }, silenceMs / LOOKS)
  return {
    signal: controller.signal,
    heard: () => (silentLooks = 0),
    isSilent: () => silentLooks >= LOOKS,
    close: () => clearInterval(timer),
  }
}

async function toMemory({ onProgress, ...settings }: Download, signal: AbortSignal): Promise<Downloaded> {
  const { status, headers, body } = await sendXhr<Blob>('download', {
    ...settings,
    replyType: 'blob',
    signal,
    onReceived: ({ loaded, total }) =>
      onProgress?.({ percent: percentOf(loaded, total), received: loaded, total }),
  })
  return { status, headers, path: await files.save(body, fileNameOf(settings.url)) }
}

function transfer<T>(run: (signal: AbortSignal) => Promise<T>): Transfer<T> {
  const controller = new AbortController()
  return Object.assign(run(controller.signal), { abort: () => controller.abort() })
}

/** 0 while the total is not known. */
function percentOf(done: number, total: number): number {
  return total > 0 ? Math.round((done / total) * 100) : 0
}

function fileNameOf(url: string): string {
  return url.split(/[?#]/, 1)[0]!.split('/').pop() ?? ''
}

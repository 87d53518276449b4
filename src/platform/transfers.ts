import { MINUTE_MS } from '#shared/durations'
import { PlatformError } from './errors'
import { sendXhr, type XhrReply, type XhrRequest } from './xhr'
import * as files from './files'
import type { HttpReply } from './network'

const STALL_TIMEOUT_MS = MINUTE_MS
/**
 * The stall timeout is counted in this many intervals. With a single timer, a phone that wakes from sleep
 * would abort a healthy transfer.
 */
const STALL_INTERVALS = 4

/** A running upload or download. After `abort` it rejects with the reason "abort". */
export interface Transfer<T> extends Promise<T> {
  abort(): void
}

export interface UploadSettings {
  url: string
  /** Path of the local file. */
  path: string
  /** Form field of the file; "file" by default. */
  name?: string
  fields?: Record<string, string>
  headers?: Record<string, string>
  /** Stall timeout in ms. A slow upload that makes progress has no limit. */
  timeout?: number
  credentials?: boolean
  onProgress?: (progress: { percent: number; sent: number; total: number }) => void
}

/** Sends a local file as form data. The reply isn't parsed. */
export function upload({
  path,
  name,
  fields,
  timeout = STALL_TIMEOUT_MS,
  onProgress,
  ...settings
}: UploadSettings): Transfer<HttpReply> {
  return abortable(async (signal) => {
    const [file, info] = await Promise.all([files.read(path), files.info(path)])
    const form = new FormData()
    for (const [field, value] of Object.entries(fields ?? {})) form.append(field, value)
    form.append(name ?? 'file', file, info.name) // last: object stores ignore fields after the file

    const { status, headers, body } = await sendUntilStalled('upload', signal, timeout, (onData) => ({
      ...settings,
      method: 'POST',
      body: form,
      onSent({ loaded, total }) {
        onData()
        onProgress?.({ percent: percentOf(loaded, total), sent: loaded, total })
      },
    }))
    return { status, headers, data: body }
  })
}

/** Sends a request without a time limit, but aborts it if it stalls: if `onData` isn't called for `timeoutMs`. */
async function sendUntilStalled<Body = string>(
  operation: string,
  signal: AbortSignal,
  timeoutMs: number,
  request: (onData: () => void) => XhrRequest,
): Promise<XhrReply<Body>> {
  const stallTimer = createStallTimer(signal, timeoutMs)
  try {
    return await sendXhr<Body>(operation, {
      ...request(stallTimer.reset),
      timeout: 0,
      signal: stallTimer.signal,
    })
  } catch (error) {
    throw stallTimer.hasStalled() ? new PlatformError(operation, 'timeout') : error
  } finally {
    stallTimer.stop()
  }
}

export interface DownloadSettings {
  url: string
  headers?: Record<string, string>
  /** Stall timeout in ms. */
  timeout?: number
  onProgress?: (progress: { percent: number; received: number; total: number }) => void
}

export interface Downloaded {
  status: number
  headers: Record<string, string>
  /** A temporary file with the reply's body, whatever the status. */
  path: string
}

export function download(settings: DownloadSettings): Transfer<Downloaded> {
  return abortable((signal) =>
    files.hasFolder() ? downloadToFolder(settings, signal) : downloadToMemory(settings, signal),
  )
}

/** Writes the body to the file while it arrives: videos may be larger than the phone's memory. */
async function downloadToFolder(
  { url, headers, timeout = STALL_TIMEOUT_MS, onProgress }: DownloadSettings,
  signal: AbortSignal,
): Promise<Downloaded> {
  const stallTimer = createStallTimer(signal, timeout)
  try {
    const { ok, status, headers: resHeaders, body } = await fetch(url, { headers, signal: stallTimer.signal })
    const isCompressed = resHeaders.has('content-encoding') // then the length says nothing about the file
    const total = isCompressed ? 0 : Number(resHeaders.get('content-length'))
    let received = 0
    const counter = new TransformStream<Uint8Array, Uint8Array>({
      transform(chunk, output) {
        stallTimer.reset()
        received += chunk.length
        if (ok) onProgress?.({ percent: percentOf(received, total), received, total }) // no progress for an error page
        output.enqueue(chunk)
      },
    })
    const stream = (body ?? new Blob().stream()).pipeThrough(counter)
    const incoming = { stream, type: resHeaders.get('content-type') ?? '', size: total || undefined }
    const path = await files.saveStream(incoming, fileNameOf(url))
    return { status, headers: Object.fromEntries(resHeaders), path }
  } catch (error) {
    if (signal.aborted) throw new PlatformError('download', 'abort')
    if (stallTimer.hasStalled()) throw new PlatformError('download', 'timeout')
    throw new PlatformError('download', (error as Error).name === 'TypeError' ? 'no reply' : 'no room')
  } finally {
    stallTimer.stop()
  }
}

/** A stall timer: its signal aborts when no data arrives for `timeoutMs`, or together with `signal`. */
function createStallTimer(signal: AbortSignal, timeoutMs: number) {
  const controller = new AbortController()
  const abort = () => controller.abort()
  if (signal.aborted) abort()
  signal.addEventListener('abort', abort)
  let silentIntervals = 0
  const timer = setInterval(() => {
    silentIntervals += 1
    if (silentIntervals === STALL_INTERVALS) abort()
  }, timeoutMs / STALL_INTERVALS)
  return {
    signal: controller.signal,
    reset: () => (silentIntervals = 0),
    hasStalled: () => silentIntervals >= STALL_INTERVALS,
    stop: () => clearInterval(timer),
  }
}

async function downloadToMemory(
  { timeout = STALL_TIMEOUT_MS, onProgress, ...settings }: DownloadSettings,
  signal: AbortSignal,
): Promise<Downloaded> {
  const { status, headers, body } = await sendUntilStalled<Blob>('download', signal, timeout, (onData) => ({
    ...settings,
    replyType: 'blob',
    onReceived({ loaded, total }) {
      onData()
      onProgress?.({ percent: percentOf(loaded, total), received: loaded, total })
    },
  }))
  return { status, headers, path: await files.save(body, fileNameOf(settings.url)) }
}

function abortable<T>(run: (signal: AbortSignal) => Promise<T>): Transfer<T> {
  const controller = new AbortController()
  return Object.assign(run(controller.signal), { abort: () => controller.abort() })
}

/** 0 while the total is unknown. */
function percentOf(done: number, total: number): number {
  return total > 0 ? Math.round((done / total) * 100) : 0
}

function fileNameOf(url: string): string {
  return url.split(/[?#]/, 1)[0]!.split('/').pop() ?? ''
}

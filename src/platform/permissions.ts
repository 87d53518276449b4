import { PlatformError } from './errors'
import { listen } from './listen'

export type Permission = 'location' | 'camera' | 'microphone' | 'album'
export type PermissionState = 'authorized' | 'denied' | 'notDetermined' | 'restricted' | 'unknown'

const STATE_BY_BROWSER_STATE = { granted: 'authorized', denied: 'denied', prompt: 'notDetermined' } as const

/** The user's decision so far; "unknown" if the browser doesn't tell. */
export async function permission(kind: Permission): Promise<PermissionState> {
  if (kind === 'album') return 'unknown' // browsers have no such permission: the user picks files or a folder
  try {
    return STATE_BY_BROWSER_STATE[(await statusOf(kind)).state]
  } catch {
    return 'unknown'
  }
}

/** Reports changes, for example in the browser's settings. Not every browser supports this. */
export function onPermissionChange(kind: Permission, listener: () => void): () => void {
  let stop = () => {}
  let isStopped = false
  statusOf(kind).then(
    (status) => {
      if (!isStopped) stop = listen(status, ['change'], listener)
    },
    () => {},
  )
  return () => {
    isStopped = true
    stop()
  }
}

async function statusOf(kind: Permission): Promise<PermissionStatus> {
  const name = (kind === 'location' ? 'geolocation' : kind) as PermissionName
  return navigator.permissions.query({ name })
}

/** Asks for the camera or microphone. True for the others: the browser asks when they are used. */
export async function requestPermission(kind: Permission): Promise<boolean> {
  if (kind === 'location' || kind === 'album') return true
  try {
    const stream = await navigator.mediaDevices.getUserMedia({
      video: kind === 'camera',
      audio: kind === 'microphone',
    })
    stream.getTracks().forEach((track) => track.stop())
    return true
  } catch {
    return false
  }
}

/** A page can't open the browser's settings: callers only explain which permission is missing. */
export const canOpenAppSettings = (): boolean => false

export async function openAppSettings(): Promise<void> {
  throw new PlatformError('openAppSettings', 'not supported')
}

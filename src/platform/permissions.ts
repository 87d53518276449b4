import { PlatformError } from './errors'
import { listen } from './listen'

export type Permission = 'location' | 'camera' | 'microphone' | 'album'
export type PermissionState = 'authorized' | 'denied' | 'notDetermined' | 'restricted' | 'unknown'

const STATES = { granted: 'authorized', denied: 'denied', prompt: 'notDetermined' } as const

/** What the user has decided so far; "unknown" where the browser does not tell. */
export async function permission(kind: Permission): Promise<PermissionState> {
  if (kind === 'album') return 'unknown' // a page never sees it: the user picks single files
  try {
    return STATES[(await statusOf(kind)).state]
  } catch {
    return 'unknown'
  }
}

/** Calls back when the user decides anew, say in the browser's settings. Not every browser tells. */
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

/** Asks for the camera or the microphone; for the others the call that needs them asks. */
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

/** No page can open a browser's settings; callers tell the way in words. */
export const canOpenAppSettings = (): boolean => false

export async function openAppSettings(): Promise<void> {
  throw new PlatformError('openAppSettings', 'not supported')
}

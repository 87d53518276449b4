import * as objectStore from '../objectStore'
import { platform } from '../system'

/** What Chromium adds to the folders of the standard. */
interface PickedFolder extends FileSystemDirectoryHandle {
  queryPermission(): Promise<PermissionState>
  requestPermission(): Promise<PermissionState>
}

type Picker = (o: { id: string; startIn: string }) => Promise<PickedFolder>

const KEY = 'photoFolder'

const picker = (window as { showDirectoryPicker?: Picker }).showDirectoryPicker

/** Elsewhere the system's own chooser is the better gallery. */
export const isSupported = platform === 'android' && Boolean(picker)

/** The folder in use. */
export let folder: FileSystemDirectoryHandle | undefined

/** Opens the folder that the user chose once; the browser may ask him whether it still may. */
export async function openFolder(): Promise<'authorized' | 'denied' | 'notDetermined'> {
  if (folder) return 'authorized'
  try {
    const chosen = await objectStore.get<PickedFolder>(KEY)
    if (!chosen) return 'notDetermined'
    if ((await chosen.queryPermission()) !== 'granted' && (await chosen.requestPermission()) !== 'granted')
      return 'denied'
    folder = chosen
    return 'authorized'
  } catch {
    return 'notDetermined' // too long after the tap for a question
  }
}

/** Lets the user choose the folder of his photos; false when he closes the window. */
export async function chooseFolder(): Promise<boolean> {
  try {
    folder = await picker!.call(window, { id: 'photos', startIn: 'pictures' })
  } catch {
    return false
  }
  await objectStore.set(KEY, folder).catch(() => {}) // a private window forgets it
  return true
}

/** Next time the user is asked for another one. */
export async function forgetFolder(): Promise<void> {
  folder = undefined
  await objectStore.set(KEY, undefined).catch(() => {})
}

import * as db from '../indexedDb'
import { platform } from '../system'

/** What Chromium adds to the folders of the standard. */
interface PickedFolder extends FileSystemDirectoryHandle {
  queryPermission(): Promise<PermissionState>
  requestPermission(): Promise<PermissionState>
}

type Picker = (o: { id: string; startIn: string }) => Promise<PickedFolder>

const picker = (window as { showDirectoryPicker?: Picker }).showDirectoryPicker

/** Elsewhere the system's own chooser is the better gallery. */
export const isSupported = platform === 'android' && Boolean(picker)

/** A folder of the phone that the user lets the app read. The choice is remembered under `key`. */
export function createFolder(key: string, startIn: 'pictures' | 'documents') {
  let folder: FileSystemDirectoryHandle | undefined

  return {
    /** The folder in use. */
    get current(): FileSystemDirectoryHandle | undefined {
      return folder
    },

    /** Opens the folder that the user chose once; the browser may ask him whether it still may. */
    async open(): Promise<'authorized' | 'denied' | 'notDetermined'> {
      if (folder) return 'authorized'
      try {
        const chosen = await db.get<PickedFolder>(key)
        if (!chosen) return 'notDetermined'
        if (
          (await chosen.queryPermission()) !== 'granted' &&
          (await chosen.requestPermission()) !== 'granted'
        )
          return 'denied'
        folder = chosen
        return 'authorized'
      } catch {
        return 'notDetermined' // too long after the tap for a question
      }
    },

    /** Lets the user choose the folder; false when he closes the window. */
    async choose(): Promise<boolean> {
      try {
        folder = await picker!.call(window, { id: startIn, startIn })
      } catch {
        return false
      }
      await db.set(key, folder).catch(() => {}) // a private window forgets it
      return true
    },

    /** Next time the user is asked for another one. */
    async forget(): Promise<void> {
      folder = undefined
      await db.set(key, undefined).catch(() => {})
    },
  }
}

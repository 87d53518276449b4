import * as db from '../indexedDb'
import { platform } from '../system'

/** Chromium's additions to the standard. */
interface PickedFolder extends FileSystemDirectoryHandle {
  queryPermission(): Promise<PermissionState>
  requestPermission(): Promise<PermissionState>
}

type Picker = (o: { id: string; startIn: string }) => Promise<PickedFolder>

const picker = (window as { showDirectoryPicker?: Picker }).showDirectoryPicker

/** On other platforms the system's file chooser works better than a gallery. */
export const isSupported = platform === 'android' && Boolean(picker)

/** A folder of the phone that the user grants access to, remembered under `key`. */
export function createFolderAccess(key: string, startIn: 'pictures' | 'documents') {
  let folder: FileSystemDirectoryHandle | undefined

  return {
    get current(): FileSystemDirectoryHandle | undefined {
      return folder
    },

    /** Opens the folder that the user chose earlier. The browser may ask for permission again. */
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
        return 'notDetermined' // for example, the tap was too long ago for a permission dialog
      }
    },

    /** Returns false if the user cancels. */
    async choose(): Promise<boolean> {
      try {
        folder = await picker!.call(window, { id: startIn, startIn })
      } catch {
        return false
      }
      await db.set(key, folder).catch(() => {}) // private windows don't remember it
      return true
    },

    async forget(): Promise<void> {
      folder = undefined
      await db.set(key, undefined).catch(() => {})
    },
  }
}

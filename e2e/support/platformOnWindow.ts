import * as files from '../../src/platform/files'
import * as updates from '../../src/platform/updates'

/** The app's own modules for files and updates, for tests that have no screen to reach them by. */
const platform = { files, updates }

declare global {
  interface Window {
    platform: typeof platform
  }
}

window.platform = platform

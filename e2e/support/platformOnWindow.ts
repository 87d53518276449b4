import * as files from '../../src/platform/files'
import * as media from '../../src/platform/media'
import * as updates from '../../src/platform/updates'
import { qrPicture } from '../../src/utils/qrCode/picture'

/** The app's own modules, for tests that have no screen to reach them by. */
const platform = { files, media, updates, qrPicture }

declare global {
  interface Window {
    platform: typeof platform
  }
}

window.platform = platform

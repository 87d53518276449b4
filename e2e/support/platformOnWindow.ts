import * as files from '../../src/platform/files'
import * as media from '../../src/platform/media'
import * as updates from '../../src/platform/updates'
import { qrPicture } from '../../src/utils/qrCode/picture'

/** Modules of the app, for tests of functions that no page offers directly. */
const platform = { files, media, updates, qrPicture }

declare global {
  interface Window {
    platform: typeof platform
  }
}

window.platform = platform

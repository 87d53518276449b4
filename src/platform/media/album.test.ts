/*
 * Runs `saveToAlbum` with a share sheet that either succeeds or fails with a given error, and
 * compares where the file ends up or which message the rejection carries.
 */
import { expect, test, vi } from 'vitest'
import * as files from '../files'
import * as system from '../system'
import { saveToAlbum } from './album'

// A plain object, so that each case can assign its own `platform`, which `saveToAlbum` reads when
// called.
vi.mock('../system', () => ({ platform: '' }))

test.each([
  { platform: 'ios', shareError: '', outcome: 'album' },
  { platform: 'ios', shareError: 'AbortError', outcome: 'saveToAlbum:fail cancel' },
  { platform: 'ios', shareError: 'NotAllowedError', outcome: 'saveToAlbum:fail no tap' },
  { platform: 'android', shareError: 'NotAllowedError', outcome: 'downloads' },
])('$platform, share error "$shareError": $outcome', async ({ platform, shareError, outcome }) => {
  Object.assign(system, { platform })
  vi.spyOn(files, 'read').mockResolvedValue(new Blob([], { type: 'video/mp4' }))
  vi.spyOn(files, 'saveToDownloads').mockResolvedValue()
  const share = async () => {
    if (shareError) throw new DOMException('', shareError)
  }
  vi.stubGlobal('navigator', { canShare: () => true, share })
  // Turns a rejection into its message, so that one comparison covers both results.
  expect(await saveToAlbum('video.mp4', 'video').catch(({ message }) => message)).toBe(outcome)
})

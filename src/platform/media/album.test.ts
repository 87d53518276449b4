import { expect, test, vi } from 'vitest'
import * as files from '../files'
import * as system from '../system'
import { saveToAlbum } from './album'

vi.mock('../system', () => ({ platform: '' }))

test.each([
  { platform: 'ios', fault: '', outcome: 'album' },
  { platform: 'ios', fault: 'AbortError', outcome: 'saveToAlbum:fail cancel' },
  { platform: 'ios', fault: 'NotAllowedError', outcome: 'saveToAlbum:fail no tap' },
  { platform: 'android', fault: 'NotAllowedError', outcome: 'downloads' },
])('$platform with "$fault" from its share sheet: $outcome', async ({ platform, fault, outcome }) => {
  Object.assign(system, { platform })
  vi.spyOn(files, 'read').mockResolvedValue(new Blob([], { type: 'video/mp4' }))
  vi.spyOn(files, 'saveToDownloads').mockResolvedValue()
  const share = async () => {
    if (fault) throw new DOMException('', fault)
  }
  vi.stubGlobal('navigator', { canShare: () => true, share })
  expect(await saveToAlbum('film.mp4', 'video').catch(({ message }) => message)).toBe(outcome)
})

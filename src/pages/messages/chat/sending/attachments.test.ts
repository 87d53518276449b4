/*
 * Checks which local file a picture message shows and keeps after its upload, with file access,
 * compression and upload mocked.
 */
import { expect, test, vi } from 'vitest'
import * as files from '@/platform/files'
import * as media from '@/platform/media'
import * as ossUpload from '@/utils/media/ossUpload'
import { newMessage } from '../listedMessage'
import { photoMessage, uploadAttachment } from './attachments'

// Vitest hoists these calls above the imports, so `attachments.ts` receives the mocked modules
// too.
vi.mock('@/platform/files')
vi.mock('@/platform/media')
vi.mock('@/utils/media/ossUpload')

const ORIGINAL = '_doc/tmp/original.jpg'
const COPY = '_doc/tmp/copy.jpg'

test.each([
  { what: 'a photo is sent as a smaller copy, which replaces the original', type: 'image/jpeg', shown: COPY },
  { what: 'a GIF is sent as it is, and stays', type: 'image/gif', shown: ORIGINAL },
])('$what', async ({ type, shown }) => {
  vi.mocked(files.info).mockResolvedValue({ name: '', size: 1, type })
  // `mockReset` drops the calls recorded for the previous row; otherwise the GIF case could still
  // see the photo's removal.
  vi.mocked(files.remove).mockReset().mockResolvedValue()
  vi.mocked(media.compressImage).mockResolvedValue(COPY)
  vi.mocked(ossUpload.uploadMedia).mockResolvedValue({ code: 0, msg: '', data: { url: 'a.jpg' } } as any)

  const message = newMessage(1, null, photoMessage({ path: ORIGINAL, width: 3, height: 4 }))
  expect(await uploadAttachment(message)).toBe(true)
  expect(message).toMatchObject({ imageUrl: shown, _localPath: shown, _remoteUrl: 'a.jpg' })
  // The original may only be removed once a copy has replaced it. For the GIF both are the same
  // file, so nothing may be deleted.
  expect(vi.mocked(files.remove).mock.calls.flat()).toEqual(shown === COPY ? [ORIGINAL] : [])
})

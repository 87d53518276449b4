/*
 * Checks when a picked photo is compressed before upload, when its own path is kept, and which
 * errors reach the user in their own words.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as files from '@/platform/files'
import * as media from '@/platform/media'
import { prepareUploadImage, uploadErrorText } from './uploadPicked'

const MB = 1024 * 1024

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

// The first two rows are compressed despite their 50 bytes, since neither is a stored file outside
// the temporary folder. The last two lie on either side of the size limit: exactly 10 MB is kept,
// one byte more is not.
test.each([
  { path: '_doc/tmp/photo.jpg', size: 50, becomes: 'small.jpg' },
  { path: 'blob:photo', size: 50, becomes: 'small.jpg' },
  { path: '_doc/drawn.jpg', size: 10 * MB, becomes: '_doc/drawn.jpg' },
  { path: '_DOC/drawn.jpg', size: 10 * MB + 1, becomes: 'small.jpg' },
])('$path of $size bytes is uploaded as $becomes', async ({ path, size, becomes }) => {
  vi.spyOn(files, 'info').mockResolvedValue({ size } as Awaited<ReturnType<typeof files.info>>)
  const compress = vi.spyOn(media, 'compressImage').mockResolvedValue('small.jpg')
  expect(await prepareUploadImage(path)).toBe(becomes)

  compress.mockRejectedValue(new Error('not a picture'))
  expect(await prepareUploadImage(path)).toBe(path)
})

test.each(['', 'CONTENT://media/7'])('"%s" is refused with a message for the user', async (path) => {
  // Returns the error as a value. `uploadErrorText` keeps its text because that contains Chinese,
  // whereas 'timeout' gives way to the fallback.
  const refusal = await prepareUploadImage(path).catch((error) => error)
  expect(uploadErrorText(refusal, '上传失败')).toBe(refusal.message)
  expect(uploadErrorText(new Error('timeout'), '上传失败')).toBe('上传失败')
})

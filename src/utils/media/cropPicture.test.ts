/*
 * Runs `cropPicture` with a mocked picture download and a spied navigation, once for each end of
 * the download: the local path travels to the crop page in its URL, or a toast replaces the
 * navigation.
 */
import { expect, test, vi } from 'vitest'
import * as dialogs from '@/platform/dialogs'
import { imageInfo } from '@/platform/media'
import * as navigation from '@/platform/navigation'
import { cropPicture } from './cropPicture'

vi.mock('@/platform/dialogs')
vi.mock('@/platform/media')

const push = vi.spyOn(navigation, 'push').mockResolvedValue(true)

test('a picture is downloaded before the crop page opens', async () => {
  vi.mocked(imageInfo).mockResolvedValue({ path: '_doc/tmp/1.jpg', width: 900, height: 1200 })
  await cropPicture('https://files.example/1.jpg', () => {})
  // The path is in a query parameter, so its slashes are looked for as `%2F`.
  expect(push.mock.calls[0][0]).toContain(encodeURIComponent('_doc/tmp/1.jpg'))
})

test('a picture that does not load shows a toast instead of an empty page', async () => {
  vi.mocked(imageInfo).mockRejectedValue(new Error('not a picture'))
  await cropPicture('https://files.example/1.jpg', () => {})
  expect(push).not.toHaveBeenCalled()
  expect(dialogs.toast).toHaveBeenCalledExactlyOnceWith('图片下载失败，请检查网络')
})

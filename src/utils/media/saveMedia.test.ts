/*
 * Checks which message the user gets for each way that saving a local picture can end. The
 * platform modules for media, device and dialogs are mocked, so a test sets the outcome of
 * `saveToAlbum` and then reads the calls of `toast` and `modal`. `PlatformError` stays real,
 * because `saveMedia.ts` tells the outcomes apart by the text of its message.
 */
import { expect, test, vi } from 'vitest'
import * as device from '@/platform/device'
import * as dialogs from '@/platform/dialogs'
import { PlatformError } from '@/platform/errors'
import * as media from '@/platform/media'
import { saveImageToAlbum } from './saveMedia'

vi.mock('@/platform/media')
vi.mock('@/platform/device')
vi.mock('@/platform/dialogs')

test.each([
  { place: 'album', text: '保存成功' },
  { place: 'downloads', text: '已保存到「下载」目录' },
] as const)('after saving to the $place, the toast says "$text"', async ({ place, text }) => {
  vi.mocked(media.saveToAlbum).mockResolvedValue(place)
  await saveImageToAlbum('poster.png')
  expect(dialogs.toast).toHaveBeenLastCalledWith(text)
})

test.each([
  { reason: 'cancel', toasts: [] },
  { reason: 'no room', toasts: [['生成失败，请重试']] },
])('after "$reason", the toasts are $toasts', async ({ reason, toasts }) => {
  // The whole list of calls is compared below, so toasts of earlier rows must not be in it.
  vi.mocked(dialogs.toast).mockClear()
  vi.mocked(media.saveToAlbum).mockRejectedValue(new PlatformError('saveToAlbum', reason))
  await saveImageToAlbum('poster.png', '生成失败，请重试')
  expect(vi.mocked(dialogs.toast).mock.calls).toEqual(toasts)
})

test('without permission, a dialog opens the settings, or only explains where they cannot be opened', async () => {
  vi.mocked(media.saveToAlbum).mockRejectedValue(new PlatformError('saveToAlbum', 'auth deny'))
  vi.mocked(dialogs.modal).mockResolvedValue({ confirmed: true, text: '' })
  vi.mocked(device.openAppSettings).mockResolvedValue()

  // This case must come first: the call of `openAppSettings` in the second case would break the
  // check that there was none. The dialog is confirmed in both, so the answer alone does not open
  // the settings.
  vi.mocked(device.canOpenAppSettings).mockReturnValue(false)
  await saveImageToAlbum('poster.png')
  expect(dialogs.modal).toHaveBeenLastCalledWith(expect.objectContaining({ confirmText: '知道了' }))
  expect(device.openAppSettings).not.toHaveBeenCalled()

  vi.mocked(device.canOpenAppSettings).mockReturnValue(true)
  await saveImageToAlbum('poster.png')
  expect(dialogs.modal).toHaveBeenLastCalledWith(
    expect.objectContaining({ content: '需要您授权保存图片到相册', confirmText: '去设置' }),
  )
  expect(device.openAppSettings).toHaveBeenCalled()
})

test.each([
  { answer: 'saves', confirmed: true, tries: 2, toasts: [['保存成功']] },
  { answer: 'cancels', confirmed: false, tries: 1, toasts: [] },
])('when the share sheet needs a new tap, a dialog asks for it, and the user $answer', async (row) => {
  vi.mocked(dialogs.toast).mockClear()
  // The reset drops the permanent rejection set by earlier tests and the call count. Only the
  // first try fails: after a confirmed dialog the second returns 'album', while a refusal becomes
  // a 'cancel' error, which ends without a toast.
  vi.mocked(media.saveToAlbum)
    .mockReset()
    .mockRejectedValueOnce(new PlatformError('saveToAlbum', 'no tap'))
    .mockResolvedValue('album')
  vi.mocked(dialogs.modal).mockResolvedValue({ confirmed: row.confirmed, text: '' })
  await saveImageToAlbum('poster.png')
  expect(media.saveToAlbum).toHaveBeenCalledTimes(row.tries)
  expect(vi.mocked(dialogs.toast).mock.calls).toEqual(row.toasts)
})

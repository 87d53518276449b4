/*
 * Checks which of the chosen files are kept and which toasts the user sees, from the file
 * chooser's result to the saved media. A file's text decides whether it loads as an image, and its
 * type whether it is treated as a photo or a video.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as dialogs from '../dialogs'
import * as fileChooser from '../fileChooser'
import { chooseImages, chooseMedia } from './choose'
import * as video from './video'

/** Replaces `Image`, which doesn't load anything in the test environment. */
class FakeImage {
  onload = () => {}
  onerror = () => {}
  naturalWidth = 4
  naturalHeight = 3

  /**
   * Setting the address starts the load, as in a browser. The handlers are looked up once the text
   * has arrived, so they may be assigned after `src`.
   */
  set src(address: string) {
    void fetchText(address).then((text) => (text === 'picture' ? this.onload() : this.onerror()))
  }
}

const blobs = new Map<string, Blob>()
const fetchText = async (address: string): Promise<string> => blobs.get(address)!.text()

const toast = vi.spyOn(dialogs, 'toast')

beforeEach(() => {
  toast.mockReset()
  vi.stubGlobal('Image', FakeImage)
  vi.spyOn(URL, 'createObjectURL').mockImplementation((data) => {
    // Nothing is removed from `blobs`, so its size gives a new address each time, across tests
    // too.
    const address = `blob:${location.origin}/${blobs.size}`
    blobs.set(address, data as Blob)
    return address
  })
})

test('skips a photo that cannot be read, saves the others and tells the user', async () => {
  const choose = (...texts: string[]) => {
    const files = texts.map((text, index) => new File([text], `${index}.jpg`, { type: 'image/jpeg' }))
    vi.spyOn(fileChooser, 'chooseFiles').mockResolvedValue(files)
    return chooseImages({ count: 9 })
  }

  expect(await choose('picture', '', 'picture')).toHaveLength(2)
  expect(toast).toHaveBeenCalledExactlyOnceWith('1张照片无法读取，未添加')
  // With nothing saved, the first failure is thrown and no toast appears, so the count below stays
  // at one.
  await expect(choose('', 'text')).rejects.toThrow('not a picture')
  expect(toast).toHaveBeenCalledOnce()
})

const SINGLE_VIDEO_TOAST = '视频一次只能选一个，且不能和照片一起选'

test.each([
  { chosen: 'photo video', mixed: true, accepted: 'photo video', toasts: [] },
  { chosen: 'photo video photo', mixed: false, accepted: 'photo photo', toasts: [SINGLE_VIDEO_TOAST] },
  { chosen: 'video video', mixed: false, accepted: 'video', toasts: [SINGLE_VIDEO_TOAST] },
  { chosen: 'video', mixed: false, accepted: 'video', toasts: [] },
  { chosen: 'photo large', mixed: true, accepted: 'photo', toasts: ['1个文件过大或无法读取，未添加'] },
])('choosing "$chosen" (mixed: $mixed) accepts "$accepted"', async ({ chosen, mixed, accepted, toasts }) => {
  // `poster` is present even though it is empty; the check for `'poster' in file` below relies on
  // that to tell videos from photos.
  vi.spyOn(video, 'describeVideo').mockResolvedValue({ duration: 2, width: 4, height: 3, poster: '' })
  const files = chosen.split(' ').map((kind) => {
    const type = kind === 'photo' ? 'image/jpeg' : 'video/quicktime'
    // The long text has 25 bytes, over the `maxSize` of 10; "picture" has 7 and passes.
    return new File([kind === 'large' ? 'a video that is too large' : 'picture'], kind, { type })
  })
  vi.spyOn(fileChooser, 'chooseFiles').mockResolvedValue(files)

  const saved = await chooseMedia({ count: 9, maxSize: 10, mixed })
  expect(saved.map((file) => ('poster' in file ? 'video' : 'photo')).join(' ')).toBe(accepted)
  expect(toast.mock.calls.flat()).toEqual(toasts)
})

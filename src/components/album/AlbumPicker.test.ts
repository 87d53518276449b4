/*
 * Drives the album picker through its buttons, against a fake phone gallery and spied system
 * choosers. `openPicker` mounts the component and returns helpers that tap by label, read the
 * selection numbers and return the confirmed items. Tests that need another start, such as denied
 * access or a held reply, must change the mocks before they call it, because the gallery is read
 * during mounting. The race tests hold a promise open, act in the meantime and then release it.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { PlatformError } from '@/platform/errors'
import { gallery, type MediaRow } from '@/platform/gallery'
import * as media from '@/platform/media'
import { shownToast } from '@/testing/shown'
import { clientConfig } from '@/utils/clientConfig'
import AlbumBrowser from './AlbumBrowser.vue'
import AlbumPicker from './AlbumPicker.vue'

/**
 * The limit the app itself uses, so the test of the system chooser follows a change of the
 * configuration.
 */
const { maxVideoSize } = clientConfig.upload

/** A phone with 60 photos and three videos, one of them a byte too large. */
vi.mock('@/platform/gallery', () => {
  // Vitest hoists `vi.mock` above the imports, so this factory can't rely on constants of the
  // module such as `maxVideoSize`; the size is written out below.
  const row = (type: string, size: number, n: number) => ({ id: `${type}${n}`, type, size, duration: 0 })
  // Ids count from 1, like the labels in the grid: `image5` is the cell "照片 5". Only the second
  // video exceeds 200 × 1024 × 1024 bytes.
  const rows: Record<string, object[]> = {
    image: Array.from({ length: 60 }, (_, n) => row('image', 1, n + 1)),
    video: [0, 1, 0].map((more, n) => row('video', 200 * 1024 * 1024 + more, n + 1)),
  }
  return {
    gallery: {
      openFolder: vi.fn(async () => 'authorized'),
      chooseFolder: vi.fn(async () => false),
      refresh: vi.fn(async () => {}),
      // `slice` stops at the end of the array: from 40 with a count of 40, it returns the last 20
      // of 60 photos, while the total stays 60.
      rows: async ({ type, from, count }: { type: string; from: number; count: number }) => ({
        rows: rows[type].slice(from, from + count),
        total: rows[type].length,
      }),
      albums: async () => [],
      thumbnail: async () => ({ picture: new Blob(), duration: 24.4 }),
      // The path repeats the id, so a test can tell from the confirmed item which one was
      // imported.
      importFile: async (id: string) => ({
        path: `_doc/${id}`,
        size: 1,
        width: 4,
        height: 3,
        poster: 'p.jpg',
      }),
    },
  }
})

const phone = vi.mocked(gallery!)
/**
 * The choosers are spied on because both the fallback and the camera go through them; `beforeEach`
 * decides what they answer by default.
 */
const chooseImages = vi.spyOn(media, 'chooseImages')
const chooseMedia = vi.spyOn(media, 'chooseMedia')
const chooseVideo = vi.spyOn(media, 'chooseVideo')
const photo = (path: string): media.Picked => ({ path, size: 1, width: 4, height: 3 })
const video = (path: string): media.PickedVideo => ({ ...photo(path), duration: 4.2, poster: 'p.jpg' })

/**
 * Renders all rows it is given, so a cell can be found whatever the scroll position; a missing
 * cell then means that its row isn't loaded.
 */
const VirtualList = {
  props: ['rows'],
  template: '<div><template v-for="row in rows" :key="row.id"><slot :row="row" /></template></div>',
}

// Stored data is cleared so that a choice saved by one test, such as the preferred chooser, can't
// change how the next one starts.
beforeEach(() => {
  localStorage.clear()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // By default the choosers act as if the user had cancelled. A test that wants files sets them
  // itself.
  chooseImages.mockReset().mockRejectedValue(new PlatformError('chooseImages', 'cancel'))
  chooseMedia.mockReset().mockRejectedValue(new PlatformError('chooseMedia', 'cancel'))
  chooseVideo.mockReset()
})

/**
 * `component` lets a test mount the inner browser directly, with props of its own.
 */
async function openPicker(props = {}, component: unknown = AlbumPicker) {
  const picker = mount(component as typeof AlbumPicker, {
    props: { visible: true, ...props },
    global: { stubs: { VirtualList, 'status-bar': true, transition: true } },
  })
  // Lets the loads that are already answered finish; promises that a test holds open stay pending.
  await flushPromises()
  // The name is a pattern matched against the whole label: "照片 1" doesn't find "照片 10", "视频 1.*"
  // allows more text after the number, and literal parentheses must be escaped. The result is
  // undefined if there is no such button.
  const button = (name: string) =>
    picker
      .findAll('button')
      .find((found) => (found.attributes('aria-label') ?? found.text()).match(`^(${name})$`))!
  const tap = async (name: string) => {
    await button(name).trigger('click')
    await flushPromises()
  }
  // Lists the chosen cells in the order of the grid, not of selection, each with its number.
  const numbers = () =>
    picker
      .findAll('.album-grid .chosen')
      .map((cell) => `${cell.attributes('aria-label')}: ${cell.get('.number').text()}`)
  // The items of the first `confirm` event, or undefined if there was none.
  const confirmed = () => picker.emitted<[{ id: string }[]]>('confirm')?.[0][0]
  return { picker, button, tap, numbers, confirmed }
}

test('photos are numbered and confirmed in the order of selection; deselecting one renumbers the rest', async () => {
  const { tap, numbers, confirmed } = await openPicker()
  // The taps give photo 5 the number 1, photo 2 the number 2 and photo 3 the number 3. Without
  // photo 2, photo 3 moves up to 2.
  for (const n of [5, 2, 3]) await tap(`照片 ${n}`)
  expect(numbers()).toEqual(['照片 2: 2', '照片 3: 3', '照片 5: 1'])
  await tap('照片 2')
  expect(numbers()).toEqual(['照片 3: 2', '照片 5: 1'])

  await tap('下一步\\(2\\)')
  // `toMatchObject` also compares the length of an array, so this proves that the deselected photo
  // is gone.
  expect(confirmed()).toMatchObject([
    { id: 'md_image5', path: '_doc/image5', type: 'image', width: 4, height: 3 },
    { id: 'md_image3', path: '_doc/image3' },
  ])
})

test('with `single`, a tap on a photo confirms it', async () => {
  const { tap, confirmed } = await openPicker({ single: true, max: 1, confirmText: '' }, AlbumBrowser)
  await tap('照片 4')
  expect(confirmed()).toMatchObject([{ path: '_doc/image4' }])
})

// A `max` of 0 means the default of nine, not that nothing can be chosen.
test.each([
  { max: 2, tip: '最多选择2张' },
  { max: 0, tip: '最多选择9张' },
])('with a limit of $max, selecting one photo too many shows "$tip"', async ({ max, tip }) => {
  const { tap, numbers } = await openPicker({ max })
  // Ten taps exceed both limits. The refused ones must leave the earlier selection as it is.
  for (let n = 1; n <= 10; n++) await tap(`照片 ${n}`)
  expect(await shownToast()).toBe(tip)
  expect(numbers()).toHaveLength(max || 9)
})

test('only one video can be selected, not together with photos, and none above the size limit', async () => {
  const { tap, numbers, confirmed } = await openPicker({ confirmText: '发送' })
  await tap('照片 1')
  await tap('视频')
  expect(numbers()).toEqual([])
  // Video 1 is selected first, video 2 is refused for its size, and video 3 then takes the place
  // of video 1 instead of becoming number 2.
  await tap('视频 1.*')
  await tap('视频 2.*')
  expect(await shownToast()).toBe('视频不能超过200MB，请选择更小的视频')
  await tap('视频 3.*')
  expect(numbers()).toEqual([expect.stringMatching(/^视频 3/)])
  await tap('发送')
  // The single confirmed item also shows that the photo chosen before the change of the tab is not
  // sent along.
  expect(confirmed()).toMatchObject([{ id: 'md_video3', type: 'video', thumb: expect.stringMatching(/./) }])
})

test('a photo from the camera comes first in the grid and in the selection', async () => {
  const { tap, numbers, confirmed } = await openPicker({ allowVideo: false, allowCamera: true })
  await tap('照片 1')
  // Replaces the default cancellation only now, after the picker has opened.
  chooseImages.mockResolvedValue([photo('_doc/new.jpg')])
  await tap('拍照')
  // The new photo takes the first cell, so the photo that was number 1 is now labelled 2 and is
  // second in the selection, although it was chosen earlier.
  expect(numbers()).toEqual(['照片 1: 1', '照片 2: 2'])
  await tap('下一步\\(2\\)')
  expect(confirmed()).toMatchObject([{ path: '_doc/new.jpg' }, { id: 'md_image1' }])
})

test.each([
  { reason: 'the user denies access', arrange: () => phone.openFolder.mockResolvedValueOnce('denied') },
  { reason: 'the folder is gone', arrange: () => phone.refresh.mockRejectedValueOnce(new Error('x')) },
])('when $reason, the system chooser opens and can be cancelled', async ({ arrange }) => {
  // Has to run before mounting, as the picker asks for the folder at once.
  arrange()
  const { picker, tap, confirmed } = await openPicker({ max: 2 })
  // The chooser opened without a tap and was cancelled by the default mock. The picker stays open
  // after that, so the buttons below can be used.
  expect(chooseMedia).toHaveBeenCalledWith(expect.objectContaining({ count: 2, mixed: false }))
  chooseImages.mockResolvedValue([photo('_doc/a.jpg')])
  await tap('\\+选择照片')
  expect(confirmed()).toMatchObject([{ path: '_doc/a.jpg', thumb: '_doc/a.jpg', type: 'image' }])
  await tap('取消')
  // Exactly one event: cancelling the system chooser doesn't cancel the picker.
  expect(picker.emitted('cancel')).toHaveLength(1)
})

test('users who prefer the system chooser are not asked for a folder again', async () => {
  // While access is undecided, the picker waits for the user to choose instead of opening the
  // system chooser itself.
  phone.openFolder.mockResolvedValueOnce('notDetermined')
  const { tap } = await openPicker()
  expect(chooseMedia).not.toHaveBeenCalled()
  await tap('用系统相册选择')
  expect(chooseMedia).toHaveBeenCalledTimes(1)

  // Only the calls of `openFolder` are cleared, so its check below covers the second picker alone,
  // while the count of `chooseMedia` goes on from 1 to 2.
  phone.openFolder.mockClear()
  await openPicker()
  expect(chooseMedia).toHaveBeenCalledTimes(2)
  expect(phone.openFolder).not.toHaveBeenCalled()
})

test.each([
  { chosen: 'a video', files: [video('a.mp4')], types: ['video'] },
  { chosen: 'both', files: [photo('b.jpg'), video('a.mp4')], types: ['image', 'video'] },
])(
  'the system chooser offers photos and videos together, and $chosen can be confirmed',
  async ({ files, types }) => {
    phone.openFolder.mockResolvedValueOnce('denied')
    chooseMedia.mockResolvedValue(files)
    const { confirmed } = await openPicker({ mixed: true })
    expect(confirmed()).toMatchObject(types.map((type) => ({ type })))
    // The video is last in both cases. Its duration of 4.2 seconds is confirmed as the whole
    // number 4.
    expect(confirmed()!.at(-1)).toMatchObject({ path: 'a.mp4', thumb: 'p.jpg', duration: 4 })
  },
)

test('the system chooser rejects a video above the size limit as well', async () => {
  phone.openFolder.mockResolvedValueOnce('denied')
  const { tap, confirmed } = await openPicker()
  chooseVideo.mockImplementation(async ({ maxSize } = {}) => {
    // The chooser is handed the limit and reports the excess as an error, which must lead to the
    // same toast as a tap in the grid.
    expect(maxSize).toBe(maxVideoSize)
    throw new PlatformError('chooseVideo', 'too large')
  })
  await tap('视频')
  expect(await shownToast()).toBe('视频不能超过200MB，请选择更小的视频')
  expect(confirmed()).toBeUndefined()
})

test('race condition: rows that arrive after a change of the tab are dropped', async () => {
  let arrive!: () => void
  // Kept so that the delayed call can still return the real rows later.
  const rows = phone.rows
  const late = new Promise<void>((resolve) => (arrive = resolve))
  // Only the first request waits; the one for the videos is answered at once and so overtakes it.
  vi.spyOn(phone, 'rows').mockImplementationOnce(async (query) => {
    await late
    return rows(query) as Promise<{ rows: MediaRow[]; total: number }>
  })
  const { button, tap } = await openPicker()
  await tap('视频')
  arrive()
  await flushPromises()
  expect(button('照片 1')).toBeUndefined()
  expect(button('视频 1.*')).toBeDefined()
})

test('selecting more photos while the confirmed ones are copied does not change them', async () => {
  const { tap, confirmed } = await openPicker()
  for (const n of [1, 2]) await tap(`照片 ${n}`)
  let copy!: () => void
  const copied = new Promise<void>((resolve) => (copy = resolve))
  const { importFile } = phone
  // Holds the first copy, so the picker is still busy confirming when the selection changes.
  vi.spyOn(phone, 'importFile').mockImplementationOnce(async (id) => {
    await copied
    return importFile(id)
  })
  await tap('下一步\\(2\\)')
  // Deselects photo 1, and the next tap adds photo 3. The confirmed items must still be photos 1
  // and 2, as they were at the tap on the button.
  await tap('照片 1')
  await tap('照片 3')
  copy()
  await flushPromises()
  expect(confirmed()).toMatchObject([{ path: '_doc/image1' }, { path: '_doc/image2' }])
})

test('a thumbnail appears even if the gallery is reloaded while it is being created', async () => {
  let finishRefresh!: () => void
  // The refresh stays pending after the first list is shown, which leaves time for the thumbnail
  // to be requested.
  phone.refresh.mockReturnValueOnce(new Promise((resolve) => (finishRefresh = resolve)))
  let draw!: () => void
  const drawn = new Promise<void>((resolve) => (draw = resolve))
  vi.spyOn(phone, 'thumbnail').mockImplementationOnce(async () => {
    await drawn
    return { picture: new Blob(), duration: 0 }
  })
  // Creates a new object per call, so the reload replaces the row by another object with the same
  // id. A picture attached only to the old object would not be seen.
  const onePhoto = async () => ({
    rows: [{ id: 'new', type: 'image' as const, size: 1, duration: 0 }],
    total: 1,
  })
  vi.spyOn(phone, 'rows').mockImplementationOnce(onePhoto).mockImplementationOnce(onePhoto)
  const { button } = await openPicker()
  // The order matters: the list is replaced first, and only then is the thumbnail finished.
  finishRefresh()
  await flushPromises()
  draw()
  await vi.waitFor(() => expect(button('照片 1').find('img').exists()).toBe(true))
})

test('a page that is loaded while the gallery is refreshed stays', async () => {
  let arrive!: () => void
  // The first page is on screen while the refresh is pending, and the second is requested in that
  // gap.
  phone.refresh.mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)))
  const { picker, button } = await openPicker()
  expect(button('照片 41')).toBeUndefined()
  // Stands in for scrolling to the end, which the test reports by the event itself.
  picker.getComponent({ name: 'AlbumGrid' }).getComponent({ name: 'ScrollArea' }).vm.$emit('toLower')
  await flushPromises()
  expect(button('照片 60')).toBeDefined()
  arrive()
  await flushPromises()
  // By now 80 items have been requested, so the reload after the refresh reads all 60 photos and
  // doesn't shrink the list to the first 40.
  expect(button('照片 60')).toBeDefined()
})

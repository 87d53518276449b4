/*
 * Checks the order, cancelling and cleaning up of preloads against a mocked platform. Downloads
 * stay open until a test ends them with `finish` or `fail`, so it can change the queue while one
 * is running. Video ids double as addresses, which lets the started and aborted downloads be
 * compared by id.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { PlatformError } from '@/platform/errors'
import * as files from '@/platform/files'
import { isMetered } from '@/platform/meteredNetwork'
import * as network from '@/platform/network'
import { deferredReply } from '@/testing/fakeServer'
import type { VideoDetail } from './videoDetail'
import { VideoPreloader } from './VideoPreloader'

vi.mock('@/platform/files')
vi.mock('@/platform/meteredNetwork')
vi.mock('@/platform/network')

type Reply = Awaited<ReturnType<typeof network.download>>

/** Started downloads by video id. */
let downloads: Map<string, ReturnType<typeof deferredReply<Reply>>>
let aborted: string[]

beforeEach(() => {
  // The flag is static and shared by all preloaders, so it would otherwise carry over to the next
  // test.
  Object.assign(VideoPreloader, { isDiskFull: false }) // as after a restart of the app
  downloads = new Map()
  aborted = []
  vi.mocked(files.hasFolder).mockReturnValue(true)
  vi.mocked(isMetered).mockReturnValue(false)
  vi.mocked(network.download).mockImplementation(({ url }) => {
    const download = deferredReply<Reply>()
    downloads.set(url, download)
    // Aborting is only recorded and doesn't end the download; the test decides how it ends.
    return Object.assign(download.reply, { abort: () => void aborted.push(url) })
  })
})

const load = async (id: string) => ({ id, videoUrl: id }) as VideoDetail
const createPreloader = () => new VideoPreloader({ load, keepsFiles: true })
/**
 * A timer fires after the pending promise callbacks, so the queue has gone as far as it can by
 * then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

async function finish(id: string, status = 200): Promise<void> {
  downloads.get(id)!.give({ status, headers: {}, path: `_doc/${id}` })
  await settled()
}

async function fail(id: string, reason: string): Promise<void> {
  downloads.get(id)!.give(Promise.reject(new PlatformError('download', reason)))
  await settled()
}

test('downloads one video after the other, the nearest first, and none that a player holds', async () => {
  const preloader = createPreloader()
  preloader.setQueue(['2', '3', '4', '5'], ['1', '2'])
  await settled()
  expect([...downloads.keys()]).toEqual(['3'])

  await finish('3')
  expect([...downloads.keys()]).toEqual(['3', '4'])
  expect([preloader.pathOf('3'), preloader.pathOf('4')]).toEqual(['_doc/3', ''])

  // Video 3 keeps its finished file, but 4 has none yet, so its entry is removed and the download
  // aborted.
  preloader.setQueue(['5'], ['3', '4'])
  expect(aborted).toEqual(['4']) // its player loads it
  expect(preloader.pathOf('3')).toBe('_doc/3')
})

test('removes the file of a video that is no longer near, even if its download ends later', async () => {
  const preloader = createPreloader()
  preloader.setQueue(['2', '3'], ['1'])
  await settled()
  await finish('2')

  preloader.setQueue(['5'], ['2'])
  expect(aborted).toEqual(['3'])
  expect(files.remove).not.toHaveBeenCalled() // a player still uses the file of video 2
  // Its entry is already gone, so the file is deleted on arrival. Video 2 follows with `dispose`,
  // which explains the order below.
  await finish('3')
  preloader.dispose()
  expect(vi.mocked(files.remove).mock.calls).toEqual([['_doc/3'], ['_doc/2']])
})

test('retries a failed video with the next queue', async () => {
  const preloader = createPreloader()
  preloader.setQueue(['2'], [])
  await settled()
  await finish('2', 404)
  expect(preloader.pathOf('2')).toBe('')

  // A failed entry is dropped here, so detail and file are both loaded again.
  preloader.setQueue(['2'], [])
  await settled()
  await finish('2')
  expect(preloader.pathOf('2')).toBe('_doc/2')
})

test('starts no download while paused', async () => {
  const preloader = createPreloader()
  preloader.setPaused(true)
  preloader.setQueue(['2'], [])
  await settled()
  expect(downloads.size).toBe(0)

  preloader.setPaused(false)
  await settled()
  expect(downloads.size).toBe(1)
})

test('ends its download when stopped, keeps complete files, and goes on with the next queue', async () => {
  const preloader = createPreloader()
  preloader.setQueue(['2', '3', '4'], [])
  await settled()
  await finish('2')
  preloader.stop()
  // The failure marks an entry that `stop` has already removed, so it doesn't block video 3 later.
  await fail('3', 'abort')
  expect(aborted).toEqual(['3'])
  expect(downloads.has('4')).toBe(false)

  downloads.clear()
  // Video 2 still has its file and 4 its detail; 3 starts from scratch and comes first in the
  // queue.
  preloader.setQueue(['2', '3', '4'], [])
  await settled()
  expect([...downloads.keys()]).toEqual(['3'])
})

test('on a metered network, loads details but no files', async () => {
  // The network type is asked before each file, but not before a detail.
  vi.mocked(isMetered).mockReturnValue(true)
  const loadDetail = vi.fn(load)
  new VideoPreloader({ load: loadDetail, keepsFiles: true }).setQueue(['2', '3'], [])
  await settled()
  expect(loadDetail).toHaveBeenCalledTimes(2)
  expect(downloads.size).toBe(0)
})

test('after a download that did not fit on the device, no player starts another', async () => {
  const preloader = createPreloader()
  preloader.setQueue(['2', '3'], [])
  await settled()
  // This reason sets the shared flag, which also stops video 3 and the second preloader; an
  // ordinary failure affects just its own video.
  await fail('2', 'no room')
  preloader.setQueue(['2', '3'], [])
  createPreloader().setQueue(['4'], [])
  await settled()
  expect([...downloads.keys()]).toEqual(['2'])
})

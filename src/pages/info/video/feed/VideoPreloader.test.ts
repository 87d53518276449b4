import { beforeEach, expect, test, vi } from 'vitest'
import * as files from '@/platform/files'
import * as network from '@/platform/network'
import { held } from '@/testing/fakeServer'
import type { VideoDetail } from './videoDetail'
import { VideoPreloader } from './VideoPreloader'

vi.mock('@/platform/files')
vi.mock('@/platform/network')

type Reply = Awaited<ReturnType<typeof network.download>>

/** Downloads under way, by the id of their video. */
let downloads: Map<string, ReturnType<typeof held<Reply>>>
let aborted: string[]

beforeEach(() => {
  vi.clearAllMocks()
  downloads = new Map()
  aborted = []
  vi.mocked(files.hasFolder).mockReturnValue(true)
  vi.mocked(network.download).mockImplementation(({ url }) => {
    const download = held<Reply>()
    downloads.set(url, download)
    return Object.assign(download.reply, { abort: () => void aborted.push(url) })
  })
})

const load = async (id: string) => ({ id, videoUrl: id }) as VideoDetail
const preloads = () => new VideoPreloader({ load, keepsFiles: true })
const settled = () => new Promise((resolve) => setTimeout(resolve))

async function finish(id: string, status = 200): Promise<void> {
  downloads.get(id)!.give({ status, headers: {}, path: `_doc/${id}` })
  await settled()
}

test('two films load at a time, the nearest first, and none that a player has already', async () => {
  const all = preloads()
  all.setQueue(['2', '3', '4', '5'], ['1', '2'])
  await settled()
  expect([...downloads.keys()]).toEqual(['3', '4'])

  await finish('3')
  expect([...downloads.keys()]).toEqual(['3', '4', '5'])
  expect([all.pathOf('3'), all.pathOf('4')]).toEqual(['_doc/3', ''])
})

test('a film that is no longer near leaves the device, also when it comes too late', async () => {
  const all = preloads()
  all.setQueue(['2', '3'], ['1'])
  await settled()
  await finish('2')

  all.setQueue(['5'], ['2'])
  expect(aborted).toEqual(['3'])
  expect(files.remove).not.toHaveBeenCalled() // a player still shows it
  await finish('3')
  all.dispose()
  expect(vi.mocked(files.remove).mock.calls).toEqual([['_doc/3'], ['_doc/2']])
})

test('a film that failed is tried again with the next plan', async () => {
  const all = preloads()
  all.setQueue(['2'], [])
  await settled()
  await finish('2', 404)
  expect(all.pathOf('2')).toBe('')

  all.setQueue(['2'], [])
  await settled()
  await finish('2')
  expect(all.pathOf('2')).toBe('_doc/2')
})

test('nothing new begins while the video on screen needs the network', async () => {
  const all = preloads()
  all.setPaused(true)
  all.setQueue(['2'], [])
  await settled()
  expect(downloads.size).toBe(0)

  all.setPaused(false)
  await settled()
  expect(downloads.size).toBe(1)
})

/*
 * Checks which files `exists` still reports after a cleanup, with the folder's calls mocked, so
 * that the markers in storage decide.
 */
import { expect, test, vi } from 'vitest'
import { deferredReply } from '@/testing/fakeServer'
import * as files from './files'
import * as documents from './serviceWorker/documents'

vi.mock('./serviceWorker/documents', { spy: true })

test.each([
  { event: 'another window starts', whileWriting: files.removeStaleMarkers, exists: true },
  { event: 'the user logs out', whileWriting: () => files.removeTemporary(''), exists: false },
])('a file that is written while $event exists afterwards: $exists', async ({ whileWriting, exists }) => {
  // Makes `hasFolder()` true; otherwise `save` would return a `blob:` URL, which has no marker.
  vi.stubGlobal('navigator', { ...navigator, serviceWorker: { controller: {} } })
  const written = deferredReply<void>()
  vi.mocked(documents.write).mockReturnValue(written.reply)
  vi.mocked(documents.paths).mockResolvedValue([])

  const saving = files.save(new Blob(['video']), 'a.mp4')
  // The marker is 0 here: the stale check skips it, but the logout deletes it, so the finished
  // write doesn't set it to 1.
  await whileWriting()
  written.give()
  expect(files.exists(await saving)).toBe(exists)
})

test('downloads of earlier runs are removed, unlike photos that the user has picked', async () => {
  vi.stubGlobal('navigator', { ...navigator, serviceWorker: { controller: {} } })
  vi.mocked(documents.write).mockResolvedValue()
  vi.mocked(documents.remove).mockResolvedValue()
  const download = () => files.saveStream({ stream: new ReadableStream(), type: 'video/mp4' }, 'a.mp4')

  // Just below the limit `performance.timeOrigin`: both paths count as old, and only the download
  // prefix tells them apart.
  vi.useFakeTimers({ toFake: ['Date'], now: performance.timeOrigin - 1 })
  const [old, photo] = [await download(), await files.save(new Blob(['photo']), 'a.jpg')]
  vi.useRealTimers()
  const current = await download()
  await files.removeOldDownloads()
  expect([old, photo, current].map(files.exists)).toEqual([false, true, true])
})

/*
 * Tests how a video gets the duration shown in lists: at upload, later through
 * inspectStoredVideos, and from the header alone. The first test lists three posts before and
 * after the inspection. The second builds a minimal header for each case and takes it through
 * videoSeconds and durationText.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { addContent, addFile } from '../../db/seed/insert'
import { startServer } from '../../testing'
import { KIND } from '../content/kinds'
import { durationText, inspectStoredVideos, videoSeconds } from './videoDuration'

const VIDEO = readFileSync(new URL('../../db/seed/videos/bear.mp4', import.meta.url))

test('videos show their duration, also those stored before it was read at upload', async () => {
  const { app, context, user } = await startServer()
  const anna = user()
  const old = addFile(context, anna.id, 'old.mp4', VIDEO)
  // The box states 16 bytes, but the file ends after 12, so no duration can be read.
  const broken = addFile(context, anna.id, 'broken.mp4', Buffer.from('\0\0\0\x10moov\0\0\0\x01'))
  const payload = new FormData()
  payload.append('type', 'video')
  payload.append('file', new File([VIDEO], 'new.mp4'))
  const headers = { authorization: anna.token }
  const reply = await app.inject({ method: 'POST', url: '/open/file/upload', payload, headers })

  for (const videos of [old, broken, reply.json().data.url])
    addContent(context, { kind: KIND.video, user_id: anna.id, data: { videos } })
  const durations = async () =>
    (await anna.get('/open/home/index', { p: 0, pagetype: 'video', istuijian: 0 })).data.list.map(
      (post: { duration: string }) => post.duration,
    )
  // Sorted, so the order of the posts doesn't matter. Only the uploaded video has its duration
  // yet.
  expect((await durations()).sort()).toEqual(['', '', '00:24'])
  await inspectStoredVideos(context)
  expect((await durations()).sort()).toEqual(['', '00:24', '00:24'])
})

// Minutes go on beyond 59, and 149.6 seconds round to 150. The unknown value exceeds the limit of
// a day, and a timescale of 0 gives Infinity.
test.each([
  { fields: '32-bit numbers', perSecond: 600, length: 600 * 3725, shows: '62:05' },
  { fields: '64-bit numbers', isLong: true, perSecond: 90_000, length: 90_000 * 149.6, shows: '02:30' },
  { fields: 'a duration of 0', perSecond: 1000, length: 0, shows: '' },
  { fields: 'the value for an unknown duration', perSecond: 1000, length: 0xffffffff, shows: '' },
  { fields: 'a timescale of 0', perSecond: 0, length: 24, shows: '' },
])('a video header with $fields gives the duration "$shows"', async (video) => {
  const { context } = await startServer()
  // Two box heads of 8 bytes each, then the 32 bytes that secondsIn reads: its offset 12 is 28
  // here.
  const head = Buffer.alloc(48)
  head.write('\0\0\0\x30moov\0\0\0\x28mvhd', 'latin1')
  head.writeUInt8(video.isLong ? 1 : 0, 16)
  head.writeUInt32BE(video.perSecond, video.isLong ? 36 : 28)
  // The lower half of a 64-bit duration, whose upper half stays 0.
  head.writeUInt32BE(video.length, video.isLong ? 44 : 32)
  const path = join(context.filesDir, 'a.mp4')
  writeFileSync(path, head)
  expect(durationText(await videoSeconds(path))).toBe(video.shows)
})

import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { addContent, addFile } from '../../db/seed/insert'
import { startServer } from '../../testing'
import { KIND } from '../content/kinds'
import { durationText, inspectStoredVideos, videoSeconds } from './videoDuration'

const FILM = readFileSync(new URL('../../db/seed/films/bear.mp4', import.meta.url))

test('the videos show how long their films run, also those that were stored before anybody asked', async () => {
  const { app, context, user } = await startServer()
  const anna = user()
  const old = addFile(context, anna.id, 'old.mp4', FILM)
  const broken = addFile(context, anna.id, 'broken.mp4', Buffer.from('\0\0\0\x10moov\0\0\0\x01'))
  const payload = new FormData()
  payload.append('type', 'video')
  payload.append('file', new File([FILM], 'new.mp4'))
  const headers = { authorization: anna.token }
  const reply = await app.inject({ method: 'POST', url: '/open/file/upload', payload, headers })

  for (const videos of [old, broken, reply.json().data.url])
    addContent(context, { kind: KIND.video, user_id: anna.id, data: { videos } })
  const lengths = async () =>
    (await anna.get('/open/home/index', { p: 0, pagetype: 'video', istuijian: 0 })).data.list.map(
      (post: { duration: string }) => post.duration,
    )
  expect((await lengths()).sort()).toEqual(['', '', '00:24'])
  await inspectStoredVideos(context)
  expect((await lengths()).sort()).toEqual(['', '00:24', '00:24'])
})

test.each([
  { says: 'in short numbers', perSecond: 600, length: 600 * 3725, shows: '62:05' },
  { says: 'in long numbers', isLong: true, perSecond: 90_000, length: 90_000 * 149.6, shows: '02:30' },
  { says: 'that it is not known yet', perSecond: 1000, length: 0, shows: '' },
  { says: 'that it is not known', perSecond: 1000, length: 0xffffffff, shows: '' },
  { says: 'nonsense', perSecond: 0, length: 24, shows: '' },
])('a film that says its length $says shows "$shows"', async (film) => {
  const { context } = await startServer()
  const head = Buffer.alloc(48)
  head.write('\0\0\0\x30moov\0\0\0\x28mvhd', 'latin1')
  head.writeUInt8(film.isLong ? 1 : 0, 16)
  head.writeUInt32BE(film.perSecond, film.isLong ? 36 : 28)
  head.writeUInt32BE(film.length, film.isLong ? 44 : 32)
  const path = join(context.filesDir, 'a.mp4')
  writeFileSync(path, head)
  expect(durationText(await videoSeconds(path))).toBe(film.shows)
})

/*
 * Checks the demo data as a whole, by adding it to a fresh server and querying the result. The
 * tests look for references to files that don't exist, for more guests than places, and for dates
 * that depend on the time of day at which the data was created. The last one requests pictures
 * over HTTP, with the function that draws them plugged in as `makeFile`.
 */
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { KIND } from '../../services/content/kinds'
import { dayStart } from '../../time'
import { startServer } from '../../testing'
import { drawDemoPicture } from './drawing'
import { addDemoData } from './index'
import { allPictures } from './pictures'

test('every picture, video and sound that the demo data refers to exists', async () => {
  const { context } = await startServer()
  // Counted before the demo data is added, for the comparison at the end.
  const pictures = allPictures().length
  context.db.transaction(() => addDemoData(context))

  // A column may hold several keys joined by ";" or nothing at all, so the values are split and
  // empty ones dropped below.
  const named = context.db.all<{ media: string }>(`
    SELECT imgs AS media FROM content UNION SELECT imgs FROM comments UNION SELECT avatar FROM users
    UNION SELECT avatar FROM chats UNION SELECT media FROM messages UNION SELECT url FROM stickers
    UNION SELECT img FROM notices UNION SELECT data ->> 'videos' FROM content`)
  const stored = context.db.all<{ key: string }>('SELECT key FROM files')
  const known = new Set(stored.map(({ key }) => key))

  const kinds = context.db.all<{ kind: string }>('SELECT DISTINCT kind FROM files ORDER BY kind')
  expect(kinds.map(({ kind }) => kind)).toEqual(['audio', 'file', 'image', 'video'])

  const keys = named.flatMap(({ media }) => (media ?? '').split(';')).filter(Boolean)
  // Without this, the next check would also pass if the query found no media.
  expect(keys.length).toBeGreaterThan(100)
  expect(keys.filter((key) => !known.has(key))).toEqual([])
  // `allPictures` is complete without adding the demo data, so the next start can draw pictures that are still missing.
  expect(allPictures()).toHaveLength(pictures)
})

test('no demo activity or tour has more guests than places, apart from waiting lists', async () => {
  const { context } = await startServer()
  context.db.transaction(() => addDemoData(context))
  expect(context.db.all("SELECT title, sold FROM content WHERE sold > data ->> 'maxPeople'")).toEqual([])
  // An order of 3 with 1 waiting seats 2. SQLite sorts numbers before texts, so without the cast a
  // `maxnum` stored as text would never be exceeded.
  const overbooked = context.db.all(`SELECT c.title, sum(o.qty - o.waiting) AS seated FROM content c
    JOIN orders o ON o.content_id = c.id AND o.leaves_at IS c.start_at AND o.status NOT IN('cancelled', 'refunded')
    WHERE c.kind = ${KIND.groupTour} GROUP BY c.id HAVING seated > CAST(c.data ->> 'maxnum' AS INT)`)
  expect(overbooked).toEqual([])
})

test.each(['00:05', '12:00', '23:55'])(
  'demo data created at %s has open exhibitions, and tours that leave at midnight',
  async (time) => {
    const { context, clock } = await startServer()
    // Must be set before the data is added. At 00:05 in China it is still the previous day in UTC,
    // so a mix-up of the two days would show.
    clock.now = Date.parse(`2027-02-28T${time}:00+08:00`)
    context.db.transaction(() => addDemoData(context))

    const open = 'SELECT count(*) FROM content WHERE kind = 2 AND public AND start_at <= ? AND end_at > ?'
    expect(context.db.value(open, clock.now, clock.now)).toBe(12)
    const leaving = context.db.column('SELECT start_at FROM content WHERE kind = 11 AND public')
    expect(leaving).toEqual(leaving.map(dayStart))
  },
)

test('a demo picture is drawn at its first request', async () => {
  const { app, context } = await startServer()
  context.makeFile = drawDemoPicture
  context.db.transaction(() => addDemoData(context))
  const avatar = context.db.value<string>('SELECT avatar FROM users')

  // Both requests ask for the same picture at once, and each must get a complete one.
  const replies = await Promise.all([1, 2].map(() => app.inject(`/files/${avatar}`)))
  for (const { rawPayload } of replies)
    expect(await sharp(rawPayload).metadata()).toMatchObject({ format: 'jpeg', width: 300 })
  // If the maker produces no file, the reply must be 404 and not a server error.
  context.makeFile = async () => {}
  expect((await app.inject(`/files/${allPictures().at(-1)!.key}`)).statusCode).toBe(404)
})

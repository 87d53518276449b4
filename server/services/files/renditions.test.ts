/*
 * Requests copies through `renditionOf` and checks which files appear in the cache folder. To
 * block the reading of a picture, its file is replaced by a named pipe; once the real file is back
 * and the worker is killed, the retry in a new worker can succeed. The last test backdates access
 * times to decide which copy is deleted first.
 */
import { execFileSync, fork } from 'node:child_process'
import { existsSync, readdirSync, renameSync, statSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, onTestFinished, test, vi } from 'vitest'
import { addFile } from '../../db/seed/insert'
import { settings } from '../../settings'
import { startServer } from '../../testing'
import { renditionsFolder } from './renditionCache'
import { renditionOf } from './renditions'
import { removeUnusedFiles } from './unusedFiles'

vi.mock('node:child_process', { spy: true })

const PICTURE = await sharp({ create: { width: 600, height: 400, channels: 3, background: '#0052ff' } })
  .png()
  .toBuffer()

/** Starts a server with a picture whose file can't be read until `unblock` is called. */
async function startWithBlockedPicture() {
  const { context, user } = await startServer()
  const { id: user_id } = user()
  const key = addFile(context, user_id, 'a.png', PICTURE)
  const path = join(context.filesDir, key)
  renameSync(path, `${path}.later`)
  execFileSync('mkfifo', [path])
  // A worker that has already opened the pipe stays stuck on it after the rename, so the tests
  // kill the workers as well.
  const unblock = (): void => renameSync(`${path}.later`, path)
  const resize = (width: number, isOpen?: () => boolean) =>
    renditionOf(context, { key, user_id }, `image/resize,w_${width}`, isOpen)
  return { context, key, unblock, resize }
}

const runningWorkers = () =>
  vi
    .mocked(fork)
    .mock.results.map(({ value }) => value)
    .filter(({ exitCode, signalCode }) => exitCode === null && signalCode === null)

test('a picture whose process is killed gets its copy in the next one', async () => {
  const { context, key, unblock, resize } = await startWithBlockedPicture()
  const copy = resize(300)
  await vi.waitFor(() => expect(runningWorkers()).not.toEqual([]))
  // The file must be back before the kill: the task is tried just once more, and a second failure
  // would mark the picture as unreadable for 5 minutes.
  unblock()
  for (const worker of runningWorkers()) worker.kill('SIGKILL')
  expect(await copy).toEqual({ path: join(renditionsFolder(context, key), 'w300.webp') })
})

test('no copies are made for clients that have disconnected while they waited', async () => {
  const { context, key, unblock, resize } = await startWithBlockedPicture()
  const [one, other] = [resize(100), resize(200)] // take both workers
  const [left, partlyLeft] = [resize(300, () => false), resize(400, () => false)]
  // Joins the task of `partlyLeft`, as both have the same path. Nothing is awaited between these
  // requests, so this client is on the list before the task checks who is still connected.
  void resize(400)
  unblock()
  for (const worker of runningWorkers()) worker.kill('SIGKILL')
  // Giving up this copy must not mark the picture as unreadable, or the one of 400 pixels could be
  // refused as well.
  expect(await left).toMatchObject({ isFallback: true })
  await Promise.all([one, other, partlyLeft])
  expect(readdirSync(renditionsFolder(context, key)).sort()).toEqual(['w100.webp', 'w200.webp', 'w400.webp'])
})

test('copies have a limited size together, the least recently requested ones go first, and none outlasts its picture', async () => {
  const { pictureCacheMb } = settings
  onTestFinished(() => void (settings.pictureCacheMb = pictureCacheMb))
  const { context, user } = await startServer()
  const { id: user_id } = user()
  const noise = { type: 'gaussian' as const, mean: 128, sigma: 60 }
  const picture = sharp({ create: { width: 600, height: 600, channels: 3, background: '#000', noise } })
  const key = addFile(context, user_id, 'a.png', await picture.png().toBuffer())
  const folder = renditionsFolder(context, key)
  const request = (width: number) => renditionOf(context, { key, user_id }, `image/resize,w_${width}`)
  const age = (width: number, days: number): void => {
    const at = new Date(Date.now() - days * 86_400_000)
    utimesSync(join(folder, `w${width}.webp`), at, at)
  }

  for (const width of [200, 300, 400]) await request(width)
  age(200, 3)
  age(300, 2)
  // Finds the copy last used three days ago and sets its access time without waiting for that,
  // hence the polling below. Now the copy of 300 pixels is the oldest.
  await request(200) // used again
  await vi.waitFor(() =>
    expect(statSync(join(folder, 'w200.webp')).atimeMs).toBeGreaterThan(Date.now() - 60_000),
  )
  const size = readdirSync(folder).reduce((sum, name) => sum + statSync(join(folder, name)).size, 0)
  // One byte above the present size, so the next copy exceeds the limit.
  settings.pictureCacheMb = (size + 1) / 1024 / 1024
  await request(600)
  await vi.waitFor(() => expect(readdirSync(folder)).not.toContain('w300.webp'))

  context.db.run('UPDATE files SET may_be_sticker = 0')
  await removeUnusedFiles(context, user_id, [key])
  // Limiting the cache deletes files but leaves their folders, so this checks the folder itself.
  expect(existsSync(folder)).toBe(false)
})

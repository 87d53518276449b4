/*
 * Runs backUp on the data folder of a running test server, then checks the result by opening
 * servers on the copy, comparing inodes or reading folders. Each test starts its own server and
 * writes into temporary folders that are removed when it finishes. Uploads contain their own name
 * as text, so their content tells which upload was copied.
 */
import { cpSync, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { statfsSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { openServer } from '../app'
import { settings } from '../settings'
import { hashPassword } from '../services/secrets'
import { KIND } from '../services/content/kinds'
import { client, startServer, type TestServer } from '../testing'
import { backUp } from './backup'
import { addContent, addFile, addUser, fileKey } from './seed/insert'

/**
 * backUp expects the folder that holds both the database and `files`. The context has no field for
 * it, so it is derived as the parent of `filesDir`.
 */
const dataDirOf = ({ context }: TestServer): string => dirname(context.filesDir)

/**
 * backUp refuses a target that exists, so tests that expect success pass a name below this folder,
 * not the folder itself.
 */
function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'backup-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return folder
}

test('a server started on a backup accepts the same logins and shows the posts with their pictures', async () => {
  const server = await startServer()
  const [phone, password] = ['13800000001', 'harbour-7']
  const user_id = server.user({ phone, password: await hashPassword(password) }).id
  const post = (name: string) => {
    const imgs = addFile(server.context, user_id, name, Buffer.from(name))
    return addContent(server.context, { kind: KIND.picturePost, user_id, title: name, imgs })
  }
  const id = post('early.png')
  const folder = join(newFolder(), 'monday')
  // Not awaited: the call runs synchronously up to its first file copy, so it has already listed
  // the uploads when later.png is added. The database is copied after that and does list it, and
  // the second copyFiles pass then fetches the file.
  const copying = backUp(dataDirOf(server), folder)
  const later = post('later.png') // uploaded during the backup
  await copying

  const { app } = await openServer({ dataDir: folder, appDir: folder })
  onTestFinished(() => app.close())
  const { data } = await client(app).post('/open/auth/login', { phone, password })
  const me = client(app, data.token)
  for (const [content, name] of [
    [id, 'early.png'],
    [later, 'later.png'],
  ] as const) {
    const shown = await me.get('/open/home/detail', { lordid: content })
    expect(shown.data.title).toBe(name)
    expect((await app.inject(`/files/${fileKey(name)}`)).body).toBe(name)
  }
})

test('after a restored backup, no id is given out again, also not after a second restore', async () => {
  const server = await startServer()
  // The id that the next user would have got, standing for one given out after the backup and lost
  // by the restore.
  const lost = server.user().id + 1
  const backup = join(newFolder(), 'monday')
  await backUp(dataDirOf(server), backup)

  /** Ids of new users, and of the first content ever, after a restore and after another start. */
  const restore = async (): Promise<{ users: number[]; content: number[] }> => {
    // Each restore needs a fresh copy, because the first start on it removes BACKUP_MARK, which
    // the backup itself must keep for the next restore.
    const dataDir = join(newFolder(), 'data')
    cpSync(backup, dataDir, { recursive: true })
    const ids: { users: number[]; content: number[] } = { users: [], content: [] }
    for (const _start of ['first', 'second']) {
      const { app, context } = await openServer({ dataDir, appDir: dataDir })
      const user_id = addUser(context)
      ids.users.push(user_id)
      ids.content.push(addContent(context, { kind: KIND.picturePost, user_id }))
      await app.close()
    }
    return ids
  }
  const restores = [await restore(), await restore()]
  for (const ids of [restores.flatMap(({ users }) => users), restores.flatMap(({ content }) => content)]) {
    // The counters rise by at least 1e9, so this bound leaves ample room. Four distinct ids show
    // that the two restores, two starts each, drew different distances.
    expect(Math.min(...ids)).toBeGreaterThan(lost + 1e8)
    expect(new Set(ids).size).toBe(4)
    expect(ids[1]).toBe(ids[0] + 1) // only a restore leaves a gap
  }
})

test('unchanged uploads are stored once in all backups, and stay when an earlier backup is deleted', async () => {
  const server = await startServer()
  const { id } = server.user()
  const add = (name: string) => addFile(server.context, id, name, Buffer.from(name))
  const [kept, changed] = [add('kept.png'), add('changed.png')]
  const parent = newFolder()
  const backup = (name: string) => backUp(dataDirOf(server), join(parent, name))
  const stored = (name: string, key: string) => join(parent, name, 'files', key)

  await backup('monday')
  // The new text has the same 11 bytes as the old one, so the size can't reveal the change. The
  // modification time set below, one second after the epoch, makes isUnchanged return false.
  writeFileSync(join(server.context.filesDir, changed), 'CHANGED.PNG')
  utimesSync(join(server.context.filesDir, changed), 1, 1)
  await backup('tuesday')
  // The same inode means that Tuesday's file is a hard link to Monday's. The changed upload became
  // a new file instead, so Monday's copy keeps its old text.
  expect(statSync(stored('tuesday', kept)).ino).toBe(statSync(stored('monday', kept)).ino)
  expect(readFileSync(stored('monday', changed), 'utf8')).toBe('changed.png')

  // This removes only Monday's names for the files. The data of a linked file stays as long as
  // Tuesday's name for it exists.
  rmSync(join(parent, 'monday'), { recursive: true })
  expect([kept, changed].map((key) => readFileSync(stored('tuesday', key), 'utf8'))).toEqual([
    'kept.png',
    'CHANGED.PNG',
  ])
  expect(statSync(join(server.context.filesDir, kept)).nlink).toBe(1) // the server's own file is never shared
})

test('a database of an earlier version can be backed up before the update', async () => {
  const server = await startServer()
  // VACUUM INTO rebuilds this index in the copy and so calls `linked_id`, which backUp therefore
  // has to register on its own plain connection.
  server.context.db.run('CREATE INDEX earlier ON notices(linked_id(link))')
  const folder = join(newFolder(), 'before')
  await backUp(dataDirOf(server), folder)
  expect(readdirSync(folder)).toContain('baizhou.sqlite')
})

test('without enough disk space, or into an existing folder, no backup begins and nothing is left behind', async () => {
  // `settings` is shared by the whole module graph, so the old value is put back even if an
  // expectation fails.
  const { spareDiskMb } = settings
  onTestFinished(() => void (settings.spareDiskMb = spareDiskMb))
  const dataDir = dataDirOf(await startServer())
  const parent = newFolder()
  const { bavail, bsize } = statfsSync(parent)
  // On the server's own disk a backup must leave twice this amount: 2 × 0.7 = 1.4 times the free
  // space, so not even an empty database would fit.
  settings.spareDiskMb = (0.7 * bavail * bsize) / 1024 ** 2 // uploads would soon be refused
  await expect(backUp(dataDir, join(parent, 'monday'))).rejects.toThrow('to spare')
  await expect(backUp(dataDir, parent)).rejects.toThrow('there already')
  // Both refusals come before the unfinished folder is created, so the parent is still there and
  // empty.
  expect([readdirSync(parent), existsSync(parent)]).toEqual([[], true])
})

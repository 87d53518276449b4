import { existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { openServer } from '../app'
import { settings } from '../settings'
import { hashPassword } from '../services/secrets'
import { KIND } from '../services/content/kinds'
import { client, startServer, type TestServer } from '../testing'
import { backUp } from './backup'
import { addContent, addFile, fileKey } from './seed/insert'

const dataDirOf = ({ context }: TestServer): string => dirname(context.filesDir)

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

test('a database of an earlier version can be backed up before the update', async () => {
  const server = await startServer()
  server.context.db.run('CREATE INDEX earlier ON notices(linked_id(link))')
  const folder = join(newFolder(), 'before')
  await backUp(dataDirOf(server), folder)
  expect(readdirSync(folder)).toContain('baizhou.sqlite')
})

test('without enough disk space, or into an existing folder, no backup begins and nothing is left behind', async () => {
  const { spareDiskMb } = settings
  onTestFinished(() => void (settings.spareDiskMb = spareDiskMb))
  const dataDir = dataDirOf(await startServer())
  const parent = newFolder()
  settings.spareDiskMb = 1e12
  await expect(backUp(dataDir, join(parent, 'monday'))).rejects.toThrow('to spare')
  await expect(backUp(dataDir, parent)).rejects.toThrow('there already')
  expect([readdirSync(parent), existsSync(parent)]).toEqual([[], true])
})

import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { HOUR_MS } from '#shared/durations'
import { loadSender } from './sender'
import { startServer } from './testing'

function write(module: string): string {
  const folder = mkdtempSync(join(tmpdir(), 'baizhou-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'sender.mjs')
  writeFileSync(file, module)
  return file
}

test('a module that sends nothing is refused at the start', async () => {
  await expect(loadSender(write('export const send = () => {}'))).rejects.toThrow('sendCode and sendText')
})

test('a code that the sender could not send keeps nobody waiting, and stands in no log', async () => {
  const { context, guest, clock } = await startServer()
  const sent: string[] = []
  Object.assign(globalThis, { sent, isDown: true })
  const module = 'export function sendCode(to, code) { sent.push(code); if (isDown) throw new Error("down") }'
  Object.assign(context, await loadSender(write(`${module}\nexport const sendText = sendCode`)))
  const log = vi.spyOn(console, 'error')
  const ask = (path: string, more = {}) => guest.post(`/open/auth/${path}`, { phone: '13800000001', ...more })

  expect(await ask('sendCode')).toMatchObject({ code: 500, msg: '发送失败，请稍后重试' })
  expect(JSON.stringify(log.mock.calls)).not.toContain(sent[0])
  Object.assign(globalThis, { isDown: false })
  expect(await ask('sendCode')).toMatchObject({ code: 0 })
  expect(await ask('sendCode')).toMatchObject({ code: 429 })
  expect(await ask('loginByCode', { code: sent[1] })).toMatchObject({ code: 0 })

  Object.assign(globalThis, { isDown: true })
  clock.now += HOUR_MS
  for (const code of [500, 500, 500, 500, 500, 429]) expect(await ask('sendCode')).toMatchObject({ code })
  Object.assign(globalThis, { isDown: false })
  clock.now += 600_000
  expect(await ask('sendCode')).toMatchObject({ code: 0 })
})

/*
 * Checks how a sender module is loaded from disk and how the server behaves while sending fails.
 * The modules are written to temporary files, because loadSender takes a path.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { HOUR_MS } from '#shared/durations'
import { loadSender } from './sender'
import { startServer } from './testing'

function writeModule(module: string): string {
  const folder = mkdtempSync(join(tmpdir(), 'baizhou-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'sender.mjs')
  writeFileSync(file, module)
  return file
}

test('a sender module without the expected exports is refused', async () => {
  await expect(loadSender(writeModule('export const send = () => {}'))).rejects.toThrow(
    'sendCode and sendText',
  )
})

test('a code that could not be sent is not logged, and can be requested again at once, five times in ten minutes', async () => {
  const { context, guest, clock } = await startServer()
  const sent: string[] = []
  // The module is loaded from its own file and can't see the variables of this test, so both share
  // state through globalThis. It records the code before it throws, which makes failed codes
  // available in sent too.
  Object.assign(globalThis, { sent, isDown: true })
  const module = 'export function sendCode(to, code) { sent.push(code); if (isDown) throw new Error("down") }'
  Object.assign(context, await loadSender(writeModule(`${module}\nexport const sendText = sendCode`)))
  const log = vi.spyOn(console, 'error')
  const send = (path: string, more = {}) =>
    guest.post(`/open/auth/${path}`, { phone: '13800000001', ...more })

  expect(await send('sendCode')).toMatchObject({ code: 500, msg: '发送失败，请稍后重试' })
  expect(JSON.stringify(log.mock.calls)).not.toContain(sent[0])
  Object.assign(globalThis, { isDown: false })
  expect(await send('sendCode')).toMatchObject({ code: 0 })
  expect(await send('sendCode')).toMatchObject({ code: 429 })
  // sent[1] is the code of the second attempt; the first one failed, and the one answered with 429
  // never reached the module.
  expect(await send('loginByCode', { code: sent[1] })).toMatchObject({ code: 0 })

  Object.assign(globalThis, { isDown: true })
  clock.now += HOUR_MS
  // Five failed attempts are let through, and the sixth is refused although nothing was sent.
  // Another 600,000 ms, ten minutes, make requests possible again.
  for (const code of [500, 500, 500, 500, 500, 429]) expect(await send('sendCode')).toMatchObject({ code })
  Object.assign(globalThis, { isDown: false })
  clock.now += 600_000
  expect(await send('sendCode')).toMatchObject({ code: 0 })
})

/*
 * Checks the plan export and the text helpers. The export cases replace the modules for downloads,
 * storage and other apps with mocks, whose defaults are set before each test and overridden by the
 * flags of a row. The category test uses a fake server instead, while the helpers for dates and
 * keywords are called directly.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as files from '@/platform/files'
import * as otherApps from '@/platform/otherApps'
import * as transfers from '@/platform/transfers'
import { fakeServer, ok } from '@/testing/fakeServer'
import { exportPlan } from './exportPlan'
import { formatPubDate, loadTopBrowsedCategory, splitByComma } from './planTexts'

// Vitest hoists these calls above the imports, so exportPlan gets the mocks too.
vi.mock('@/platform/transfers')
vi.mock('@/platform/otherApps')
vi.mock('@/platform/files')

beforeEach(() => {
  // By default no app opens the document and saving succeeds; a row needs opens or isFull for
  // another outcome.
  vi.mocked(otherApps.openDocument).mockRejectedValue(new Error('not supported'))
  vi.mocked(files.saveToDownloads).mockResolvedValue()
})

const XLSX = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

test.each([
  { reply: 'a missing login', status: 401, type: 'text/plain', text: '请先登录后再下载' },
  { reply: 'a refusal', status: 200, type: 'application/json', text: '下载失败，请稍后重试' },
  { reply: 'a server error', status: 500, type: 'text/html', text: '下载失败' },
  { reply: 'a sheet', status: 200, type: XLSX, text: '保存成功' },
  { reply: 'a sheet without storage space', status: 200, type: XLSX, isFull: true, text: '保存失败，请重试' },
  { reply: 'a sheet that the phone can open', status: 200, type: XLSX, opens: true, text: '' },
])('the export tells the user about $reply: "$text"', async ({ status, type, isFull, opens, text }) => {
  const reply = Promise.resolve({ status, headers: { 'content-type': type }, path: '_doc/tmp/export' })
  vi.mocked(transfers.download).mockReturnValue(Object.assign(reply, { abort: () => {} }))
  if (isFull) vi.mocked(files.saveToDownloads).mockRejectedValue(new Error('no space left'))
  if (opens) vi.mocked(otherApps.openDocument).mockResolvedValue()
  expect(await exportPlan([3, 1, 2])).toBe(text)
  // The commas are percent-encoded as %2C, and the ids keep the order of the argument instead of
  // being sorted.
  expect(vi.mocked(transfers.download).mock.lastCall![0].url).toContain('ids=3%2C1%2C2&')
})

test('finds the category that the user views most; among equals the first one', async () => {
  const named = (typename1: string, typename2 = '') => ({ typename1, typename2 })
  // Both names count 2, as the second entry falls back to typename2 and the blank one is skipped;
  // 家居 was met first and wins.
  const list = [named('家居'), named('', '玩具'), named(' '), named('玩具'), named('家居')]
  fakeServer(() => ok({ list }))
  expect(await loadTopBrowsedCategory()).toBe('家居')
  fakeServer(() => ok({ list: [] }))
  expect(await loadTopBrowsedCategory()).toBe('')
})

test('formats dates and splits keywords', () => {
  // The expected time is computed in the machine's own zone, so the test also passes outside
  // UTC+8. The pattern leaves month and day open, because they depend on the zone.
  const local = new Date('2024-05-01T09:05:00+08:00')
  const hour = `${String(local.getHours()).padStart(2, '0')}:${String(local.getMinutes()).padStart(2, '0')}`
  expect(formatPubDate('2024-05-01 09:05:00')).toMatch(new RegExp(`^2024年.*日 星期. ${hour}$`))
  expect(formatPubDate('待定')).toBe('待定')
  expect(splitByComma('家居, 设计，木作,')).toEqual(['家居', '设计', '木作'])
})

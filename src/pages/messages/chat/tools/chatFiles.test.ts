/*
 * Checks which files a chat accepts, how downloads are named and how sizes and dates are shown.
 */
import { expect, test } from 'vitest'
import { datedFileName, fileSizeAndDate, validateFile } from './chatFiles'

const FIFTY_MB = 50 * 1024 * 1024

// Exactly 50 MB still passes and one byte more doesn't. Only the part after the last dot counts,
// so "archive.tar.gz" is judged as "gz".
test.each([
  { name: '报告.PDF', size: FIFTY_MB, refusal: '' },
  { name: 'a.zip', size: FIFTY_MB + 1, refusal: '文件不能超过50MB' },
  {
    name: 'archive.tar.gz',
    size: 1,
    refusal: expect.stringMatching(/^不支持该格式，仅支持：pdf、doc、.*、7z$/),
  },
  { name: 'README', size: 1, refusal: '无法识别文件格式' },
  { name: 'README.', size: 1, refusal: '无法识别文件格式' },
])('validates $name with $size bytes', ({ name, size, refusal }) => {
  expect(validateFile(name, size)).toEqual(refusal)
})

// A leading dot belongs to the base name, so ".env" has no extension and the date goes last.
test.each([
  ['report.pdf', 'report_20260305.pdf'],
  ['a.b.c', 'a.b_20260305.c'],
  ['.env', '.env_20260305'],
  [' ', '文件_20260305'],
])('"%s" is saved as %s', (name, saved) => {
  expect(datedFileName(name, new Date(2026, 2, 5))).toBe(saved)
})

test('a document is listed with its size and date', () => {
  const modified = new Date(2026, 2, 5).getTime()
  const facts = [0, 1023, 1536, FIFTY_MB].map((size) => fileSizeAndDate({ size, modified }).split(' · ')[0])
  expect(facts).toEqual(['0KB', '1023B', '1.5KB', '50.0MB'])
  expect(fileSizeAndDate({ size: 1, modified })).toBe('1B · 2026-03-05')
})

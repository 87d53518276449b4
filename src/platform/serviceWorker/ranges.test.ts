/*
 * Checks how a Range header is cut to the size of a body, and which size a compressed response
 * reports.
 */
import { expect, test } from 'vitest'
import { answerRange, byteRange } from './ranges'

// The last index is 99: a suffix of 10 starts at 100 - 10 = 90, while one of 0 starts at 100, past
// the end, and gives null.
test.each([
  { header: 'bytes=0-1', part: { first: 0, last: 1 } },
  { header: 'bytes=90-', part: { first: 90, last: 99 } },
  { header: 'bytes=90-500', part: { first: 90, last: 99 } },
  { header: 'bytes=-10', part: { first: 90, last: 99 } },
  { header: 'bytes=-500', part: { first: 0, last: 99 } },
  { header: 'bytes=100-', part: null },
  { header: 'bytes=-0', part: null },
  { header: 'bytes=0-1,5-6', part: { first: 0, last: 99 } },
])('of 100 bytes, "$header" selects $part', ({ header, part }) => {
  expect(byteRange(header, 100)).toEqual(part)
})

test('the size of a compressed response is that of its decoded text', async () => {
  // The length 5 must be ignored: the text has 11 bytes.
  const cached = new Response('a long text', { headers: { 'content-encoding': 'br', 'content-length': '5' } })
  const part = await answerRange(
    new Request('https://a.example/', { headers: { range: 'bytes=0-' } }),
    cached,
  )
  expect([part.headers.get('content-range'), await part.text()]).toEqual(['bytes 0-10/11', 'a long text'])
})

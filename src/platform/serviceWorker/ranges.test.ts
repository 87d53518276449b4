import { expect, test } from 'vitest'
import { answerRange, byteRange } from './ranges'

test.each([
  { asked: 'bytes=0-1', part: { first: 0, last: 1 } },
  { asked: 'bytes=90-', part: { first: 90, last: 99 } },
  { asked: 'bytes=90-500', part: { first: 90, last: 99 } },
  { asked: 'bytes=-10', part: { first: 90, last: 99 } },
  { asked: 'bytes=-500', part: { first: 0, last: 99 } },
  { asked: 'bytes=100-', part: null },
  { asked: 'bytes=-0', part: null },
  { asked: 'bytes=0-1,5-6', part: { first: 0, last: 99 } },
])('of 100 bytes, "$asked" asks for $part', ({ asked, part }) => {
  expect(byteRange(asked, 100)).toEqual(part)
})

test('a text that travelled compressed is as long as it reads', async () => {
  const kept = new Response('a long text', { headers: { 'content-encoding': 'br', 'content-length': '5' } })
  const part = await answerRange(new Request('https://a.example/', { headers: { range: 'bytes=0-' } }), kept)
  expect([part.headers.get('content-range'), await part.text()]).toEqual(['bytes 0-10/11', 'a long text'])
})

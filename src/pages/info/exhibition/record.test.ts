/*
 * Checks the texts made from a record: shortened counts, the location, and the facts with their
 * optional companies.
 */
import { expect, test } from 'vitest'
import { exhibitionFacts, formatNum, locationText } from './record'

// '9999' stays below the limit for W, and 9.999 is rounded to one decimal, hence "10.0K".
test.each([
  [999, '999'],
  [1500, '1.5K'],
  ['9999', '10.0K'],
  [10_000, '1.0W'],
  ['', '0'],
  [undefined, '0'],
])('formats the count %o as %s', (count, text) => {
  expect(formatNum(count)).toBe(text)
})

test('the location is a city with its country, or a country with its continent', () => {
  const region = { area1: '欧洲', area2: '德国' }
  expect(locationText({ ...region, city: '法兰克福' })).toBe('德国 · 法兰克福')
  expect(locationText({ ...region, city: ' ' })).toBe('欧洲 · 德国')
  expect(locationText({ area1: '欧洲' })).toBe('欧洲')
})

test('leaves out companies without a name', () => {
  const labels = (show: object) => exhibitionFacts(show).more.map(({ label }) => label)
  // These three labels stay even without a value.
  expect(labels({})).toEqual(['展馆名称', '标准展位', '光摊展位'])
  expect(labels({ zuzhancompany: '一苇' })).toContain('组展单位')
})

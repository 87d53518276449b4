/*
 * Checks `calcMatchScore` with a table of profile pairs, covering the cap, an unknown user, the
 * bare base score, normalized text, the province, and both fallback fields.
 */
import { expect, test } from 'vitest'
import { calcMatchScore, type MatchProfile } from './matchScore'

const all: MatchProfile = {
  city: '杭州市',
  province: '浙江省',
  title: '布展',
  company: '禾木',
  business1: '家居',
  identities: ['展商'],
}

// In the first row the province earns nothing beside the same city: 60 + 10 + 10 + 5 + 5 + 5 = 95,
// cut to 90.
test.each<{ mine: MatchProfile; other: MatchProfile | null; score: number }>([
  { mine: all, other: all, score: 90 },
  { mine: all, other: null, score: 0 },
  { mine: {}, other: {}, score: 60 },
  { mine: { city: ' ABC' }, other: { city: 'abc ' }, score: 70 },
  { mine: { city: 'a', province: 'p' }, other: { city: 'b', province: 'p' }, score: 65 },
  { mine: { business1: '', business: '家居' }, other: { business1: 'x', business2: '家居' }, score: 70 },
  { mine: { identity: '展商/媒体' }, other: { identities: ['媒体'] }, score: 65 },
])('a match of $mine and $other scores $score', ({ mine, other, score }) =>
  expect(calcMatchScore(mine, other)).toBe(score),
)

/*
 * Covers the steps from found users to a shown match: the weighted choice, the cache for the
 * result page, and the radar that displays the users.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import type { MatchCandidate } from '@/api/chat'
import { pickWeighted } from './pickWeighted'
import MatchRadar from './MatchRadar.vue'
import { cacheMatches, cachedMatch } from './matchCache'

const user = (userId: number, matchScore: number) => ({ userId, matchScore }) as MatchCandidate

beforeEach(() => localStorage.clear())

// A score of 0 falls back to 60, so the weights are 80 and 60, with a sum of 140. 0.57 gives 79.8,
// which the first weight uses up; 0.58 gives 81.2, which leaves 1.2 for the second user.
test.each([
  { scores: [80, 0], random: 0.57, picked: 1 },
  { scores: [80, 0], random: 0.58, picked: 2 },
  { scores: [80, 0], random: 0.9999, picked: 2 },
  { scores: [], random: 0.5, picked: undefined },
])(
  'picks user $picked for the scores $scores and the random number $random',
  ({ scores, random, picked }) => {
    const users = scores.map((score, i) => user(i + 1, score))
    expect(pickWeighted(users, random)?.userId).toBe(picked)
  },
)

test('caches the found users for five minutes', () => {
  vi.useFakeTimers()
  cacheMatches([user(7, 80), user(8, 70)])
  // The cache compares ids as strings, so '8' finds the user with the number 8.
  expect([cachedMatch('8')?.matchScore, cachedMatch(9)]).toEqual([70, undefined])
  vi.advanceTimersByTime(300_000)
  expect(cachedMatch(8)).toBe(undefined)
  vi.useRealTimers()
})

test('a paused radar shows each user once', async () => {
  const users = [1, 2, 3].map((userId) => ({ ...user(userId, 60), nickname: `展友${userId}` }))
  const radar = mount(MatchRadar, { props: { users } })
  await radar.find('.slot').trigger('animationiteration') // the first slot moves on to the next user
  await radar.setProps({ paused: true })
  // A slot with "none" in its style counts as hidden.
  const names = radar.findAll('.slot').filter((slot) => !slot.attributes('style')?.includes('none'))
  expect(names.map((slot) => slot.attributes('aria-label')).sort()).toEqual(['展友1', '展友2', '展友3'])
})

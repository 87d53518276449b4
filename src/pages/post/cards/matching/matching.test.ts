import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import type { MatchCandidate } from '@/api/chat'
import { pickWeighted } from './pickWeighted'
import MatchRadar from './MatchRadar.vue'
import { savePendingMatches, getPendingMatch } from './pendingMatch'

const user = (userId: number, matchScore: number) => ({ userId, matchScore }) as MatchCandidate

beforeEach(() => localStorage.clear())

test.each([
  { scores: [80, 0], chance: 0.57, drawn: 1 },
  { scores: [80, 0], chance: 0.58, drawn: 2 },
  { scores: [80, 0], chance: 0.9999, drawn: 2 },
  { scores: [], chance: 0.5, drawn: undefined },
])('of $scores the number $chance draws user $drawn', ({ scores, chance, drawn }) => {
  const users = scores.map((score, i) => user(i + 1, score))
  expect(pickWeighted(users, chance)?.userId).toBe(drawn)
})

test('who was found is known for five minutes, and nobody else is shown instead', () => {
  vi.useFakeTimers()
  savePendingMatches([user(7, 80), user(8, 70)])
  expect([getPendingMatch('8')?.matchScore, getPendingMatch(9)]).toEqual([70, undefined])
  vi.advanceTimersByTime(300_000)
  expect(getPendingMatch(8)).toBe(undefined)
  vi.useRealTimers()
})

test('who comes back to the faces that stand still finds everybody once', async () => {
  const users = [1, 2, 3].map((userId) => ({ ...user(userId, 60), nickname: `展友${userId}` }))
  const radar = mount(MatchRadar, { props: { users } })
  await radar.find('.slot').trigger('animationiteration') // the first place has gone on, the others have not
  await radar.setProps({ paused: true })
  const names = radar.findAll('.slot').filter((slot) => !slot.attributes('style')?.includes('none'))
  expect(names.map((slot) => slot.attributes('aria-label')).sort()).toEqual(['展友1', '展友2', '展友3'])
})

/*
 * Checks how mentions are added to and removed from a comment's text, and which users are
 * suggested for them. The suggestions come from a fake server, which needs the privacy consent
 * given before each test.
 */
import { beforeEach, expect, test } from 'vitest'
import { fakeServer, ok, refused } from '@/testing/fakeServer'
import { privacy } from '@/utils/privacy'
import { loadMentionCandidates, toggleMention } from './mentions'

beforeEach(() => privacy.markAgreed())

/**
 * `$&` has a special meaning in patterns and replacement texts, so this nickname shows that
 * mentions are treated as plain text.
 */
const lin = { addcode: '2', nickname: '林$&', avatar: '' }
const chen = { addcode: '3', nickname: '陈屿', avatar: '' }

test('mentions are appended in the order of selection; a second tap removes the first occurrence', () => {
  const both = [lin, chen].reduce(toggleMention, { text: '看 ', userIds: [] })
  expect(both).toEqual({ text: '看 @林$& @陈屿 ', userIds: ['2', '3'] })

  const typedAgain = { ...both, text: `${both.text}@林$& ` }
  expect(toggleMention(typedAgain, lin)).toEqual({ text: '看 @陈屿 @林$& ', userIds: ['3'] })
})

test('a mention that was deleted from the text stays selected until a second tap', () => {
  // The text holds no mention to remove, so the selected ids alone decide that this tap deselects.
  const { userIds } = toggleMention({ text: '看', userIds: ['2'] }, lin)
  expect(userIds).toEqual([])
})

// Ids 2 and "2" are the same user, and a fan without an id is left out. `friends: null` makes that
// request fail.
test.each([
  { rule: 'fans', fans: [{ userId: 2 }, { addcode: 2 }, { nickname: 'x' }], friends: null, ids: ['2'] },
  { rule: 'friends, if there are no fans', fans: [], friends: [{ id: 5 }], ids: ['5'] },
  { rule: 'nobody, if loading the friends fails', fans: [], friends: null, ids: [] },
])('the user can mention $rule', async ({ fans, friends, ids }) => {
  fakeServer(({ path }) => {
    if (path === '/open/user/fans') return ok({ list: fans })
    return friends ? ok({ list: friends }) : refused(500, '')
  })
  expect((await loadMentionCandidates('1')).map(({ addcode }) => addcode)).toEqual(ids)
})

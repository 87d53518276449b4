/*
 * Checks that asking for another post's id leaves the stored card in place, while a matching id
 * hands it out once.
 */
import { expect, test } from 'vitest'
import { rememberPost, takeKnownPost } from './knownPosts'

test('what a card knows is for the page that its tap opens, and for no later one', () => {
  const post = { id: 5, title: '茶', img: '', avatar: '', nickname: '', isLiked: false }
  rememberPost(post)
  expect(takeKnownPost('6')).toBeNull()
  expect(takeKnownPost('5')).toEqual(post)
  expect(takeKnownPost('5')).toBeNull()
})

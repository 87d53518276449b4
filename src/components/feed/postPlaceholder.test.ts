/*
 * Checks that a request for post 6 does not use up the placeholder of post 5, and that '5' matches
 * the number 5.
 */
import { expect, test } from 'vitest'
import { setPostPlaceholder, takePostPlaceholder } from './postPlaceholder'

test('the placeholder can be taken once, by the page of its post', () => {
  const post = { id: 5, title: '茶', img: '', avatar: '', nickname: '', isLiked: false }
  setPostPlaceholder(post)
  expect(takePostPlaceholder('6')).toBeNull()
  expect(takePostPlaceholder('5')).toEqual(post)
  expect(takePostPlaceholder('5')).toBeNull()
})

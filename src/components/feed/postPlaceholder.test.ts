import { expect, test } from 'vitest'
import { setPostPlaceholder, takePostPlaceholder } from './postPlaceholder'

test('what a card knows is for the page that its tap opens, and for no later one', () => {
  const post = { id: 5, title: '茶', img: '', avatar: '', nickname: '', isLiked: false }
  setPostPlaceholder(post)
  expect(takePostPlaceholder('6')).toBeNull()
  expect(takePostPlaceholder('5')).toEqual(post)
  expect(takePostPlaceholder('5')).toBeNull()
})

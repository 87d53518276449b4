/*
 * Checks how `offerCard` joins the known facts of a partial offer, cleans its description and
 * picks the gender icon.
 */
import { expect, test } from 'vitest'
import { offerCard } from './offerCard'

/**
 * The empty strings are unknown facts: they must leave no stray separator in `about`, and the
 * empty nickname must give way to the default.
 */
const user = { userId: 1, nickname: '', avatar: '', city: '', business1: '', business2: '' }

test('an offer shows the known facts about its user, and its description as plain text', () => {
  const offer = {
    user: { ...user, gender: 2, constellation: '白羊座' },
    description: '<p>Q&amp;A&nbsp;<br></p> ',
    startTime: '2025-03-15 14:00',
    locationName: '展馆',
  }
  expect(offerCard(offer)).toMatchObject({
    nickname: '用户',
    avatar: '/static/img/user.png',
    genderIcon: '/static/img/iconv.png',
    about: '白羊座',
    description: 'Q&A',
    footer: '周六03.15 14:00 · 展馆',
  })
})

test.each([
  [0, ''],
  [1, '/static/img/iconan.png'],
])('gender %i has the icon "%s"', (gender, genderIcon) => {
  expect(offerCard({ user: { ...user, gender, constellation: '' } })).toMatchObject({ genderIcon, about: '' })
})

import { beforeAll, expect, test } from 'vitest'
import * as navigation from '@/platform/navigation'
import { openPages, startEmptyApp } from '@/testing/app'
import { openExhibition, openPage, openUser } from './open'

beforeAll(() => startEmptyApp(['pages/index/index', 'pages/info/zhan', 'pages/user/user']))

test('of two taps on one page the first opens its page, and the next page opens others again', async () => {
  await Promise.all([openUser(5), openExhibition(7)])
  expect(openPages()).toEqual(['/pages/index/index', '/pages/user/user?userId=5'])

  await openExhibition(7)
  expect(openPages()).toHaveLength(3)
})

test('a page that does not open leaves the way to others free', async () => {
  await navigation.relaunch('/pages/index/index')
  await openPage('/pages/info/info')
  await openUser(5)
  expect(openPages()).toEqual(['/pages/index/index', '/pages/user/user?userId=5'])
})

/*
 * Opens real pages in an empty app to test the double-tap guard of `openPage`, which is shared by
 * all the `open…` helpers. Each test starts with the home page alone.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import * as navigation from '@/platform/navigation'
import { urlsOfOpenPages, startEmptyApp } from '@/testing/app'
import { openExhibition, openPage, openUser } from './open'

beforeAll(() => startEmptyApp(['pages/index/index', 'pages/info/zhan', 'pages/user/user']))
beforeEach(() => navigation.relaunch('/pages/index/index'))

test('only the first of two quick taps opens a page, which can then open others', async () => {
  await Promise.all([openUser(5), openExhibition(7)])
  expect(urlsOfOpenPages()).toEqual(['/pages/index/index', '/pages/user/user?userId=5'])

  await openExhibition(7)
  expect(urlsOfOpenPages()).toHaveLength(3)
})

test('after a page has failed to open, others still can', async () => {
  // This page isn't registered. The guard must be released after the failure, or the next call
  // from the same page would count as a double tap.
  await openPage('/pages/info/info')
  await openUser(5)
  expect(urlsOfOpenPages()).toEqual(['/pages/index/index', '/pages/user/user?userId=5'])
})

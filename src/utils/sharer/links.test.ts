/*
 * Checks the links to the site's pages as whole strings after the configured address. A missing id
 * leaves `id=` empty instead of printing "null".
 */
import { expect, test } from 'vitest'
import { clientConfig } from '../clientConfig'
import { contentShareLink, siteHashLink, userShareLink } from './links'

const site = clientConfig.site.url

// In a hash link, null drops the field but an empty string keeps it, and Chinese text stays
// unencoded.
test.each([
  [siteHashLink('/pages/user/user', { userId: 15 }), '/#/pages/user/user?userId=15'],
  [siteHashLink('/pages/user/user', {}), '/#/pages/user/user'],
  [siteHashLink('/a', { b: '', c: null, d: '展会' }), '/#/a?b=&d=展会'],
  [contentShareLink('txt', null), '/info/txt/?id='],
  [contentShareLink('video', 7), '/video/info?id=7'],
  [contentShareLink('activity', 7), '/info/activity/?id=7'],
  [userShareLink(15), '/user/info?id=15'],
])('%s leads to %s', (link, path) => {
  expect(link).toBe(site + path)
})

// "constructor" exists on every object, so it passes only if inherited keys are ignored.
test.each(['lord', 'constructor'])('a "%s" has no page on the site', (kind) => {
  expect(contentShareLink(kind, 7)).toBe('')
})

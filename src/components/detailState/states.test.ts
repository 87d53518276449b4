/*
 * Runs the rules that turn a record's status, a post's audience or a load error into a detail
 * state. The tables mix numbers, strings and missing values, because the rules have to accept ids
 * and statuses in each of these forms. Many rows fit more than one rule and so fix the order in
 * which the rules are applied.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  checkVisibility,
  stateFromError,
  stateFromExhibition,
  stateFromActivity,
  stateFromProduct,
} from './states'
import { setUserInfo } from '@/utils/login/session'

// The test of the signed-in user has to begin as a guest.
beforeEach(() => localStorage.clear())

// A null status parses to NaN, which equals no known status, so the product is shown.
test.each([
  { rule: 'on sale', detail: { statusid: 2 }, state: '' },
  { rule: 'without a status', detail: { statusid: null }, state: '' },
  { rule: 'offline, in review again', detail: { statusid: '5' }, state: 'offline' },
  { rule: 'in review, for its author', detail: { statusid: 1, addcode: 12 }, state: '' },
  { rule: 'in review, for others', detail: { statusid: 1, addcode: 13 }, state: 'private' },
])('a product $rule: "$state"', ({ detail, state }) => {
  // The viewer's id is a string and `addcode` a number: both are compared as trimmed strings.
  expect(stateFromProduct(detail, { myId: '12' })).toBe(state)
  // A preview skips the status rules, even for products that are offline.
  expect(stateFromProduct(detail, { isPreview: true })).toBe('')
})

// Deletion is checked before the status. Only a draft is opened to its author, so status 9 stays
// private even for user 12.
test.each([
  { rule: 'public', detail: { statusId: 1 }, state: '' },
  { rule: 'without a status', detail: {}, state: '' },
  { rule: 'deleted, whatever its status', detail: { state: '1', statusId: 1 }, state: 'deleted' },
  { rule: 'offline', detail: { statusId: 2, author: { userId: 12 } }, state: 'offline' },
  { rule: 'in draft, for its author', detail: { statusId: 0, author: { userId: 12 } }, state: '' },
  { rule: 'in draft, for others', detail: { statusId: 0, author: { userId: 13 } }, state: 'private' },
  { rule: 'in an unknown status', detail: { statusId: 9, author: { userId: 12 } }, state: 'private' },
])('an activity $rule: "$state"', ({ detail, state }) => {
  expect(stateFromActivity(detail, { myId: '12' })).toBe(state)
})

// The empty status must be caught before the conversion: `Number('')` is 0, the status of a draft,
// and the exhibition would turn private.
test.each([
  { rule: 'public', detail: { statusid: '5' }, state: '' },
  { rule: 'without a status', detail: { statusid: '' }, state: '' },
  { rule: 'offline, even for its author', detail: { statusid: 6, addcode: 12 }, state: 'offline' },
  { rule: 'in draft, for its author', detail: { statusid: 0, author: { userid: 12 } }, state: '' },
  { rule: 'in draft, for others', detail: { statusid: 0, addcode: 13 }, state: 'private' },
])('an exhibition $rule: "$state"', ({ detail, state }) => {
  expect(stateFromExhibition(detail, { myId: '12' })).toBe(state)
  expect(stateFromExhibition(detail, { isPreview: true })).toBe('')
})

// Ids in a list are compared whole: '34,, 12 ' contains 12 after trimming, but '123' doesn't.
// Friends must follow each other, so `isFollow` alone isn't enough. The exclusion list is checked
// before authorship, so it refuses even the author, while a guest has no id that it could contain.
test.each([
  { who: 'everybody', detail: { datapower: '0' }, myId: '', seen: true },
  { who: 'a guest', detail: { datapower: 2 }, myId: '', seen: '登录后即可查看该内容' },
  { who: 'a guest', detail: { datapower: 4, userno: '12' }, myId: '', seen: true },
  { who: 'a friend', detail: { datapower: 1, guanzhuta: true, authorFollowsMe: true }, myId: 12, seen: true },
  { who: 'a fan', detail: { datapower: 1, isFollow: true }, myId: 12, seen: '该内容仅互相关注的人可见' },
  { who: 'the author', detail: { datapower: 2, author: { userid: '12' } }, myId: 12, seen: true },
  {
    who: 'others',
    detail: { datapower: 2, addcode: 13 },
    myId: 12,
    seen: '该内容为私密内容，仅作者本人可见',
  },
  { who: 'a selected user', detail: { datapower: 3, useryes: '34,, 12 ' }, myId: 12, seen: true },
  {
    who: 'a user who is not selected',
    detail: { datapower: 3, useryes: '123' },
    myId: 12,
    seen: '该内容仅指定用户可见',
  },
  {
    who: 'an excluded user',
    detail: { datapower: 4, userno: '12', addcode: 12 },
    myId: 12,
    seen: '你没有权限查看该内容',
  },
])('visibility $detail.datapower of a post, for $who: $seen', ({ detail, myId, seen }) => {
  const { blocked, desc } = checkVisibility(detail, { myId })
  // Puts both results into one column: the text of the refusal, or true if the post is visible.
  expect(blocked ? desc : true).toBe(seen)
})

test('the viewer is the signed-in user', () => {
  const secret = { datapower: 2, addcode: 12 }
  // Without `myId` the session decides, and a guest is asked to log in before authorship matters.
  expect(checkVisibility(secret).type).toBe('login')
  setUserInfo({ userid: 12 })
  expect(checkVisibility(secret).blocked).toBe(false)
})

// Codes 404 and 410 win over the text, except where it names an absent user. Code 460 has no rule,
// so the first matching pattern counts: '下架' comes before '删除'. '接口不存在' also contains '不存在', but
// the server's own failures are tested first. A timeout without a code is a network failure, for
// which logging in wouldn't help guests.
test.each([
  { error: { code: 410, message: '内容已下架' }, member: 'deleted', guest: 'deleted' },
  { error: { code: 404, message: '该用户已注销' }, member: 'left', guest: 'left' },
  { error: { code: 404, message: '用户不存在' }, member: 'nobody', guest: 'nobody' },
  { error: { code: 460, message: '内容已下架或被删除' }, member: 'offline', guest: 'offline' },
  { error: { code: 460, message: '仅作者的粉丝可见' }, member: 'permission', guest: 'permission' },
  { error: { message: 'Token 已失效' }, member: 'login', guest: 'login' },
  { error: { code: 500, message: '系统繁忙' }, member: 'error', guest: 'login' },
  { error: { message: 'request:fail timeout' }, member: 'error', guest: 'error' },
  { error: { message: '服务器错误' }, member: 'error', guest: 'error' },
  { error: { message: '接口不存在: https://api.example/open' }, member: 'error', guest: 'error' },
  { error: undefined, member: 'error', guest: 'login' },
])('the error $error leads to the state "$member", for guests "$guest"', ({ error, member, guest }) => {
  // Without options the user counts as logged in; the session isn't read.
  expect(stateFromError(error)).toBe(member)
  expect(stateFromError(error, { isLoggedIn: false })).toBe(guest)
})

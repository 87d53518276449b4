/*
 * Mounts `DetailState` in a small page with `detailStateMixin`, so that clicks run through the
 * real events and handlers. Navigation, login and the page's own methods only write to one shared
 * log, whose order the tests compare with the expected actions. The other tests cover overridden
 * texts and the choice of a state after an error.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as navigation from '@/platform/navigation'
import { auth } from '@/utils/auth'
import type { DetailStateType } from './presets'
import { detailStateMixin } from './detailStateMixin'
import { ApiError } from '@/utils/request'
import DetailState from './DetailState.vue'

// Keeps the module's real functions but makes them mockable, as `relaunch` needs below.
vi.mock('@/platform/navigation', { spy: true })

const performed: string[] = []
// `push` returns the new length, so `> 0` makes the mock resolve with true.
vi.mocked(navigation.relaunch).mockImplementation(async (url) => performed.push(`open ${url}`) > 0)
vi.spyOn(auth, 'redirectToLogin').mockImplementation(async () => void performed.push('log in'))

const Page = defineComponent({
  components: { DetailState },
  mixins: [detailStateMixin],
  methods: {
    // The mixin calls these two through a cast, so the compiler doesn't miss them. Without
    // `reloadForOfflineRetry`, the retry button would go back instead.
    goBack: () => performed.push('back'),
    reloadForOfflineRetry: () => performed.push('load'),
  },
  template: `<DetailState
    :type="detailState"
    v-bind="detailStateOptions"
    @primary="onDetailStatePrimary"
    @secondary="onDetailStateSecondary"
  />`,
})

// Empties the array in place, since the mocks and the page hold on to this same one.
beforeEach(() => void performed.splice(0))

const home = 'open /pages/index/index'

test.each<{ type: DetailStateType; buttons: string[]; actions: string[] }>([
  { type: 'deleted', buttons: ['返回', '去首页'], actions: ['back', home] },
  { type: 'permission', buttons: ['返回', '去首页'], actions: ['back', home] },
  { type: 'login', buttons: ['去登录', '返回'], actions: ['log in', 'back'] },
  { type: 'error', buttons: ['重新加载', '返回'], actions: ['load', home] },
  { type: 'invalid', buttons: ['返回首页'], actions: [home] },
])('"$type" offers $buttons', async ({ type, buttons, actions }) => {
  const page = mount(Page)
  page.vm.setDetailState(type)
  // The buttons of the new state exist only after Vue has rendered again.
  await page.vm.$nextTick()
  expect(page.findAll('button').map((button) => button.text())).toEqual(buttons)

  for (const button of page.findAll('button')) await button.trigger('click')
  expect(performed).toEqual(actions)
})

// An empty `desc` falls back to the preset's text, whereas an empty `secondaryText` removes its
// button.
test('a page can override the texts and remove a button', () => {
  const state = mount(DetailState, {
    props: { type: 'offline', title: '展会已结束', desc: '', secondaryText: '' },
  })
  expect(state.find('h2').text()).toBe('展会已结束')
  expect(state.find('p').text()).toBe('该内容已下架，暂时无法查看，看看其他内容吧')
  expect(state.findAll('button').map((button) => button.text())).toEqual(['返回'])
})

// The code and text of this error fit no rule, so only the login status decides. The option passed
// in wins over `auth.isLoggedIn()`.
test('after a failed load guests are asked to log in, and users to retry', () => {
  const { vm } = mount(Page)
  const failure = new ApiError('系统繁忙', { code: 500, msg: '系统繁忙', data: null })
  expect(vm.applyDetailError(failure)).toBe('login')
  expect(vm.applyDetailError(failure, { isLoggedIn: true })).toBe('error')
  expect(vm.detailState).toBe('error')
})

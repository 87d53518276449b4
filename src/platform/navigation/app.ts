import {
  type App,
  type Component,
  type ComponentOptions,
  type ComponentPublicInstance,
  createApp,
  defineComponent,
} from 'vue'
import { print } from '../console'
import * as device from '../device'
import * as dialogs from '../dialogs'
import { focusDirective } from '../elements/focus'
import { blockTapsDirective } from '../elements/blockTaps'
import { longPressDirective } from '../elements/longPress'
import { followKeyboard } from '../keyboard'
import { emulateTouch } from '../touchEmulation'
import * as runtime from '../runtime'
import { patchResizeObserver } from '../resizeObserverPatch'
import { answerEscape } from '../systemBack'
import { installDoubleTapGuard } from '../doubleTapGuard'
import { startHistory } from './history'
import {
  answerSystemBack,
  findRoute,
  isNavigating,
  isChunkLoadError,
  redirect,
  register,
  settled,
} from './navigate'
import { createPage, type Page, pageHooks, pageKey, runHook } from './page'
import PageFrame from './PageFrame.vue'
import { hideTop, showTitle, showTop, stack } from './stack'
import type { PageUrl, RouteRecord } from './types'

/** The app around `root`, which draws the `PageStack`. Its hooks begin when it is mounted. */
export function startApp(root: Component, routes: RouteRecord[]): App {
  register(routes)
  patchResizeObserver()
  installDoubleTapGuard()
  emulateTouch()
  answerEscape()
  followKeyboard()
  openAsLink(startHistory({ back: answerSystemBack, link: openAsLink }))
  const entry = routes.find((route) => route.isEntry)!

  const app = createApp(root)
  app.config.errorHandler = (error, _vm, info) => {
    print('error', `[${info}]`, error)
    if (isChunkLoadError(error)) dialogs.toast('打开失败，请稍后重试') // a button has waited for it in vain
  }
  for (const name of pageHooks) app.config.optionMergeStrategies[name] = mergeHooks
  app.directive('focus', focusDirective)
  app.directive('block-taps', blockTapsDirective)
  app.directive('long-press', longPressDirective)
  app.mixin(pageMixin as ComponentOptions)
  app.mixin({
    mounted() {
      if (this === this.$root) launch(this, root as ComponentOptions, entry)
    },
  })
  return app
}

/** An address that names a page is a link like any other: the app decides whether to follow it. */
function openAsLink(fullPath: string): void {
  const record = findRoute(fullPath)
  if (!record || record.opensByLink === false) return

  record.load().catch(() => {}) // it takes as long as the first page below; who opens it hears of a failure
  runtime.setLaunchArgument(`baizhouji://${fullPath.replace(/^\//, '')}`)
}

/** As Vue joins its own hooks; a mixin that is reached twice runs once. */
function mergeHooks(to: unknown, from: unknown): unknown[] {
  return [...new Set([to ?? [], from ?? []].flat())]
}

/** Gives every component its page, and the page itself its first hook. */
const pageMixin = defineComponent({
  inject: { $page: { from: pageKey as symbol, default: null } },

  created() {
    if (isPage(this)) (this.$page as Page).vm = this
  },

  beforeMount() {
    if (!isPage(this)) return

    const page = this.$page as Page
    runHook(page, 'onLoad', page.query)
    this.$watch(
      () => page.vm.pageTitle,
      () => showTitle(page),
      { immediate: true },
    )
  },
})

function isPage(component: ComponentPublicInstance): boolean {
  return component.$.parent?.type === PageFrame
}

/** Runs the app's own hooks and opens the entry page, unless they have opened another. */
function launch(vm: ComponentPublicInstance, root: ComponentOptions, entry: RouteRecord): void {
  // Not from `$options`: there the hooks of a mixin for all pages would be the app's too.
  const run = (name: 'onLaunch' | 'onShow' | 'onHide') => {
    try {
      void root[name]?.call(vm)
    } catch (error) {
      print('error', `[App] ${name}:`, error)
    }
  }
  const url = `/${entry.path}` as PageUrl

  stack.push(createPage(url, entry, () => null, {})) // only seen by these hooks
  run('onLaunch')
  if (device.isVisible()) run('onShow')
  if (!isNavigating()) void redirect(url)
  void offerRetry()

  device.onVisibilityChange((visible) => {
    if (!visible) hideTop()
    run(visible ? 'onShow' : 'onHide')
    if (visible) void showTop()
  })
}

/** Without a first page there is nothing to go back to. The address still names what the user came for. */
async function offerRetry(): Promise<void> {
  await settled()
  if (stack.at(-1)!.vm) return

  runtime.closeSplash()
  await dialogs.modal({ content: '页面没有打开，请检查网络后重试', confirmText: '重试', showCancel: false })
  location.reload()
}

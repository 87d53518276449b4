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
import { recoverLostFocus } from '../focusRecovery'
import { undoKeyboardScroll } from '../keyboard'
import * as runtime from '../runtime'
import { patchResizeObserver } from '../resizeObserverPatch'
import { closeLayersOnEscape } from '../systemBack'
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

/** Creates the app with stack navigation. `root` renders the `PageStack`; its app hooks run after mounting. */
export function startApp(root: Component, routes: RouteRecord[]): App {
  register(routes)
  patchResizeObserver()
  installDoubleTapGuard()
  emulateTouchForMouse()
  closeLayersOnEscape()
  recoverLostFocus()
  undoKeyboardScroll()
  openAsLink(startHistory({ back: answerSystemBack, link: openAsLink }))
  const entry = routes.find((route) => route.isEntry)!

  const app = createApp(root)
  app.config.errorHandler = (error, _vm, info) => {
    print('error', `[${info}]`, error)
    if (isChunkLoadError(error)) dialogs.toast('打开失败，请稍后重试') // from the event handler that opened the page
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

/** Loads the touch emulation when a mouse first moves over the app: phones never need it. */
function emulateTouchForMouse(): void {
  const onPointer = async ({ pointerType }: PointerEvent) => {
    if (pointerType !== 'mouse') return

    removeEventListener('pointerover', onPointer)
    try {
      const { emulateTouch } = await import('../touchEmulation')
      emulateTouch()
    } catch {
      addEventListener('pointerover', onPointer) // the next move tries again
    }
  }
  addEventListener('pointerover', onPointer)
}

/** Treats a page in the address bar as a deep link: the app decides whether to open it. */
function openAsLink(fullPath: string): void {
  const record = findRoute(fullPath)
  if (!record || record.opensByLink === false) return

  record.load().catch(() => {}) // prefetch while the entry page loads; a failure is reported when the page opens
  runtime.setLaunchArgument(`baizhouji://${fullPath.replace(/^\//, '')}`)
}

/** Merges hooks as Vue does for its own; the hook of a mixin that is included twice runs once. */
function mergeHooks(to: unknown, from: unknown): unknown[] {
  return [...new Set([to ?? [], from ?? []].flat())]
}

/** Gives all components their `$page`, and runs the page's `onLoad` hook. */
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

/** Runs the app's hooks, then opens the entry page unless a hook has opened another one. */
function launch(vm: ComponentPublicInstance, root: ComponentOptions, entry: RouteRecord): void {
  // Runs the hooks of `root`, since `$options` also contains those of global mixins.
  const run = (name: 'onLaunch' | 'onShow' | 'onHide') => {
    try {
      void root[name]?.call(vm)
    } catch (error) {
      print('error', `[App] ${name}:`, error)
    }
  }
  const url = `/${entry.path}` as PageUrl

  stack.push(createPage(url, entry, () => null, {})) // a placeholder while the hooks run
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

/** Offers a reload if the first page can't be opened, because there is no page to go back to. */
async function offerRetry(): Promise<void> {
  await settled()
  if (stack.at(-1)!.vm) return

  runtime.closeSplash()
  await dialogs.modal({ content: '页面没有打开，请检查网络后重试', confirmText: '重试', showCancel: false })
  location.reload()
}

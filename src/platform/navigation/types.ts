import type { Component, ComponentPublicInstance } from 'vue'
import type { focusDirective } from '../elements/focus'
import type { blockTapsDirective } from '../elements/blockTaps'
import type { longPressDirective } from '../elements/longPress'

export type NavigationKind = 'push' | 'redirect' | 'relaunch'

/** The app extends this with `path`, the union of all its page paths: "pages/user/user" and so on. */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type -- the app fills it
export interface RouteTable {}

/** "/pages/user/user"; paths outside the route table are type errors. */
export type PagePath = `/${RouteTable extends { path: infer Path extends string } ? Path : string}`

/** "/pages/user/user?userId=15" */
export type PageUrl = PagePath | `${PagePath}?${string}`

export type PageAnimation = 'slide-in-bottom' | 'fade-in'

/** Area, in px, of a transparent layer that reports touches as app-wide events. */
export interface LayerPlace {
  id: string
  path: string
  left: number
  right: number
  top?: number
  bottom?: number
  height?: number
}

/** Settings of a page; all are optional. */
export interface PageSettings {
  /** The page that the app starts with. */
  isEntry?: boolean
  /** False: can't be opened by its address, so a reload starts the app at its entry page. */
  opensByLink?: boolean
  /** False: the page itself doesn't scroll. */
  pageScroll?: boolean
  reachBottomPx?: number
  /** 'none' also overrides the opener's choice. */
  animation?: PageAnimation | 'none'
  background?: string
  statusBar?: { background: string; style: 'dark' | 'light' }
  /** A white title, on systems that draw a title bar. */
  whiteTitle?: boolean
  /** The page ends above the keyboard instead of continuing behind it. */
  keyboardResizes?: boolean
  /** Supports landscape. */
  rotates?: boolean
  /** Runs outside the web view on systems that have one. */
  native?: boolean
  /** Can't be opened itself, only placed over a page. */
  isLayer?: boolean
  layers?: LayerPlace[]
}

export interface RouteRecord extends PageSettings {
  /** Has no leading "/", as in "pages/user/user". */
  path: string
  title: string
  load(): Promise<{ default: Component }>
}

/** Calls the listeners that the page's opener has passed. */
export interface EventChannel {
  emit(name: string, payload?: unknown): void
}

export interface PageHandle {
  /** "pages/user/user" */
  readonly route: string
  /** The URL as opened, such as "/pages/user/user?userId=15". */
  readonly fullPath: PageUrl
  /** Decoded once. */
  readonly query: Record<string, string>
  readonly vm: ComponentPublicInstance & Record<string, any>
  /** The page's root element, which scrolls. */
  readonly el: HTMLElement
  /** Only if the opener has passed `events`. */
  readonly opener?: EventChannel
}

export interface ShareMessage {
  title: string
  path: string
  imageUrl?: string
}

declare module 'vue' {
  interface ComponentCustomProperties {
    /** The page that contains this component. */
    $page: PageHandle
  }

  interface GlobalDirectives {
    vFocus: typeof focusDirective
    vBlockTaps: typeof blockTapsDirective
    vLongPress: typeof longPressDirective
  }

  /** Lifecycle hooks of pages. They run for the page and its mixins, not for components inside it. */
  interface ComponentCustomOptions {
    /** Once, before the first render. */
    onLoad?(query: Record<string, string>): void | Promise<void>
    /** Each time the page or the app comes to the front. Also available on the app's root. */
    onShow?(): void | Promise<void>
    /** Once, after the first `onShow`, when elements can be measured. */
    onReady?(): void | Promise<void>
    onHide?(): void | Promise<void>
    /** Once, when the page closes. A visible page gets no `onHide` before it. */
    onUnload?(): void | Promise<void>
    /** Only for system back; returning true keeps the page open. */
    onBackPress?(): boolean | void
    onReachBottom?(): void | Promise<void>
    onPageScroll?(position: { scrollTop: number }): void
    onShareMessage?(): ShareMessage
    /** Only on the app's root: once, before any page opens. */
    onLaunch?(): void
  }
}

import type { Component, ComponentPublicInstance } from 'vue'
import type { focusDirective } from '../elements/focus'
import type { blockTapsDirective } from '../elements/blockTaps'
import type { longPressDirective } from '../elements/longPress'

export type NavigationKind = 'push' | 'redirect' | 'relaunch'

/** The app's table of routes adds `path`, a union of all that can be opened: "pages/user/user" and so on. */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type -- the app fills it
export interface RouteTable {}

/** "/pages/user/user"; a path that the table doesn't hold is a type error. */
export type PagePath = `/${RouteTable extends { path: infer Path extends string } ? Path : string}`

/** "/pages/user/user?userId=15" */
export type PageUrl = PagePath | `${PagePath}?${string}`

export type PageAnimation = 'slide-in-bottom' | 'fade-in'

/** A transparent component that lies over a page and reports touches by app-wide events. */
export interface LayerPlace {
  id: string
  path: string
  left: number
  right: number
  top?: number
  bottom?: number
  height?: number
}

/** What sets a page apart from the others; a page without settings has the defaults of all. */
export interface PageSettings {
  /** The page the app starts on; back on it leaves the app. */
  isEntry?: boolean
  /** False: no address leads here, so a reload starts the app at its first page. */
  opensByLink?: boolean
  /** False: the page never scrolls as a whole. */
  pageScroll?: boolean
  reachBottomPx?: number
  /** 'none' also overrules what an opener asks for. */
  animation?: PageAnimation | 'none'
  background?: string
  statusBar?: { background: string; style: 'dark' | 'light' }
  /** The title's colour where a system draws a title bar. */
  whiteTitle?: boolean
  /** The page ends at the keyboard instead of running on below it. */
  keyboardResizes?: boolean
  rotates?: boolean
  /** Runs outside the web view where a system has one. */
  native?: boolean
  /** Never opened by itself, only laid over a page. */
  isLayer?: boolean
  layers?: LayerPlace[]
}

export interface RouteRecord extends PageSettings {
  /** Without a leading "/", as in "pages/user/user". */
  path: string
  title: string
  load(): Promise<{ default: Component }>
}

/** Calls the listeners that the opener of a page has passed. */
export interface EventChannel {
  emit(name: string, payload?: unknown): void
}

/** A page on the stack. */
export interface PageHandle {
  /** "pages/user/user" */
  readonly route: string
  /** "/pages/user/user?userId=15", as opened */
  readonly fullPath: PageUrl
  /** Values decoded once. */
  readonly query: Record<string, string>
  /** The live page: read, write and call it. */
  readonly vm: ComponentPublicInstance & Record<string, any>
  /** The page's root, which scrolls. */
  readonly el: HTMLElement
  /** Only when the opener passed `events`. */
  readonly opener?: EventChannel
}

export interface ShareMessage {
  title: string
  path: string
  imageUrl?: string
}

declare module 'vue' {
  interface ComponentCustomProperties {
    /** The page that this component stands on. */
    $page: PageHandle
  }

  interface GlobalDirectives {
    vFocus: typeof focusDirective
    vBlockTaps: typeof blockTapsDirective
    vLongPress: typeof longPressDirective
  }

  /** Page hooks run for the page itself and its mixins, never for components inside it. */
  interface ComponentCustomOptions {
    /** Once, before the first render. */
    onLoad?(query: Record<string, string>): void | Promise<void>
    /** Every time the page comes to the front, also with the app; the app's root takes it too. */
    onShow?(): void | Promise<void>
    /** Once, after the first show, when elements can be measured. */
    onReady?(): void | Promise<void>
    onHide?(): void | Promise<void>
    /** Once, when the page closes; no `onHide` comes before it. */
    onUnload?(): void | Promise<void>
    /** System back only; true keeps the page open. */
    onBackPress?(): boolean | void
    onReachBottom?(): void | Promise<void>
    onPageScroll?(position: { scrollTop: number }): void
    onShareMessage?(): ShareMessage
    /** Of the app's root: once at a start, before any page. */
    onLaunch?(): void
  }
}

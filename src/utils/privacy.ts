/*
 * Keeps the user's privacy choice in storage and derives from it what the rest of the app may do.
 * Features either prompt for consent or leave a callback, which runs once `markAgreed` has stored
 * the choice. A prompt goes to the newest overlay on the current page, or else to a plain dialog
 * that leads to the consent page. Callbacks, overlays, the target page and the prompt time are
 * kept in memory only, so they don't survive a reload.
 */
import * as dialogs from '@/platform/dialogs'
import * as navigation from '@/platform/navigation'
import * as storage from '@/platform/storage'
import { logger } from './logger'
import { msSince } from './msSince'

export type ConsentMode = 'none' | 'browse' | 'agreed'

/** A page's own consent prompt, shown instead of the plain dialog. */
export interface PromptModal {
  showPrivacy?(text: string): void
  isCurrentPage?(): boolean
}

const MODE_KEY = 'privacy_mode_v'
const VERSION_KEY = 'privacy_agreed_v'
const TIME_KEY = 'privacy_agreed_at'

const PRIVACY_VERSION = 1
const CONSENT_PAGE = '/pages/privacy/consent'
const LEGAL_LOGIN_PAGES = ['pages/login/yinsi', 'pages/login/fuwu']
/**
 * Routes are listed without a leading slash, as `routeOf` returns them; an entry with a slash
 * would never match.
 */
const PRIVACY_FREE_PAGES = [
  'pages/privacy/consent',
  'pages/privacy/manage',
  ...LEGAL_LOGIN_PAGES,
  'pages/create/list_shouji_xinxi',
  'pages/create/list_gongxiang_xinxi',
]

const PROMPT_TEXT = '该功能需要同意《服务协议》与《隐私政策》后才能使用。您也可以继续浏览展会内容。'
const UNDECIDED_TEXT = '请先阅读并同意《服务协议》与《隐私政策》，再使用柏舟。'
const BROWSING_TEXT = '该功能需要同意《服务协议》与《隐私政策》后才能使用。'
const PROMPT_THROTTLE_MS = 1500

const promptModals: PromptModal[] = []
let agreedQueue: (() => void)[] = []
let pendingTarget = ''
let lastPromptAt = 0

function getMode(): ConsentMode {
  const mode = storage.get(MODE_KEY)
  // The mode decides first, so `browse` holds even if a version from an earlier consent is still
  // stored. The version counts only when the mode is absent or unknown.
  if (mode === 'agreed' || mode === 'browse') return mode
  return Number(storage.get(VERSION_KEY)) >= PRIVACY_VERSION ? 'agreed' : 'none'
}

function isAgreed(): boolean {
  return getMode() === 'agreed'
}

function markAgreed(): void {
  storage.setWithFallback(MODE_KEY, 'agreed')
  storage.setWithFallback(VERSION_KEY, PRIVACY_VERSION)
  storage.setWithFallback(TIME_KEY, Date.now())
  // Runs after the records are written, so that callbacks which check the consent find it given.
  flushAgreedQueue()
}

function setBrowseMode(): void {
  // Leaves the version and time of an earlier consent, and callbacks that wait keep waiting.
  storage.setWithFallback(MODE_KEY, 'browse')
}

/** Removes each key separately: if one can't be removed, the others still are. */
function clearAgreed(): void {
  for (const key of [MODE_KEY, VERSION_KEY, TIME_KEY]) {
    try {
      storage.remove(key)
    } catch (error) {
      logger.warn('[privacy] 授权状态清除失败', error)
    }
  }
}

/**
 * 0 if no valid time is stored.
 */
function getAgreedAt(): number {
  return Number(storage.get(TIME_KEY)) || 0
}

/** Calls back when the user agrees, or immediately if they already have. */
function whenAgreed(callback: () => void): void {
  // An error in an immediate call reaches the caller, whereas errors of queued callbacks are only
  // logged.
  if (isAgreed()) callback()
  else agreedQueue.push(callback)
}

function flushAgreedQueue(): void {
  const callbacks = agreedQueue
  // Emptied before the callbacks run: a nested flush then can't repeat them, and callbacks queued
  // meanwhile aren't lost.
  agreedQueue = []
  for (const callback of callbacks) {
    try {
      callback()
    } catch (error) {
      logger.warn('[privacy] 同意后回调执行失败', error)
    }
  }
}

function isPrivacyFreePage(path: string): boolean {
  return PRIVACY_FREE_PAGES.includes(routeOf(path))
}

/** Whether a page is part of the login, unlike the legal texts in the same folder. */
function isLoginEntryPage(path: string): boolean {
  const route = routeOf(path)
  return route.startsWith('pages/login/') && !LEGAL_LOGIN_PAGES.includes(route)
}

/**
 * Turns `/pages/login/fuwu?from=1` into `pages/login/fuwu`, the form of the route lists and of
 * open pages.
 */
function routeOf(path: string): string {
  return path.replace(/^\/+/, '').split('?')[0]
}

async function goConsent(): Promise<void> {
  if (navigation.pages().at(-1)?.route === routeOf(CONSENT_PAGE)) return

  try {
    await navigation.push(CONSENT_PAGE)
  } catch {
    // Reached only if the push rejects. A push that the navigation guard refuses resolves to false
    // and ends here quietly.
    await navigation.relaunch(CONSENT_PAGE)
  }
}

/** Prompts for consent. Throttled: if several requests need it at the same time, the user sees one prompt. */
function promptAgree(text = PROMPT_TEXT): void {
  // A prompt within the interval is dropped, even if its text differs; exactly 1500 ms after the
  // last one, the next is shown.
  if (msSince(lastPromptAt) < PROMPT_THROTTLE_MS) return

  lastPromptAt = Date.now()
  // Searches from the end because overlays are added in order of registration, so the newest one
  // wins.
  const modal = promptModals.findLast((candidate) => candidate.showPrivacy && isCurrent(candidate))
  if (modal) modal.showPrivacy!(text)
  else void askInDialog(text)
}

/** Prompts for consent when the user starts something that requires it. */
function promptForUse(): void {
  promptAgree(getMode() === 'none' ? UNDECIDED_TEXT : BROWSING_TEXT)
}

/**
 * An overlay that can't tell, or fails to, counts as current, so that the error doesn't stop the
 * prompt.
 */
function isCurrent(modal: PromptModal): boolean {
  try {
    return modal.isCurrentPage?.() ?? true
  } catch {
    return true
  }
}

async function askInDialog(content: string): Promise<void> {
  const { confirmed } = await dialogs
    .modal({ title: '温馨提示', content, confirmText: '去同意', cancelText: '继续浏览' })
    .catch(() => ({ confirmed: true }))
  if (confirmed) await goConsent()
}

function registerPromptModal(modal: PromptModal): void {
  // Overlays are compared by identity, so the same object must be passed to unregister. A
  // duplicate would survive that, since only one entry is removed.
  if (!promptModals.includes(modal)) promptModals.push(modal)
}

function unregisterPromptModal(modal: PromptModal): void {
  const index = promptModals.indexOf(modal)
  if (index >= 0) promptModals.splice(index, 1)
}

/** Sets the page to open after consent. */
function setPendingTarget(target: string): void {
  const path = target.replace(/^#/, '').replace(/^\/+/, '/')
  // An empty target or the consent page, with or without a query, leaves an earlier target in
  // place.
  if (path && !path.startsWith(CONSENT_PAGE)) pendingTarget = path
}

/**
 * Hands out the target once and clears it, so a later consent doesn't open an old page. Empty if
 * none is set.
 */
function consumePendingTarget(): string {
  const target = pendingTarget
  pendingTarget = ''
  return target
}

/** Consent to the privacy policy: undecided, browse-only or agreed. */
export const privacy = {
  PRIVACY_VERSION,
  CONSENT_PAGE,
  PRIVACY_FREE_PAGES,
  MODE_NONE: 'none',
  MODE_BROWSE: 'browse',
  MODE_AGREED: 'agreed',
  getMode,
  isAgreed,
  isBrowsing: (): boolean => getMode() === 'browse',
  isUndecided: (): boolean => getMode() === 'none',
  markAgreed,
  setBrowseMode,
  clearAgreed,
  getAgreedAt,
  whenAgreed,
  flushAgreedQueue,
  isPrivacyFreePage,
  isLoginEntryPage,
  goConsent,
  promptAgree,
  promptForUse,
  registerPromptModal,
  unregisterPromptModal,
  setPendingTarget,
  consumePendingTarget,
} as const

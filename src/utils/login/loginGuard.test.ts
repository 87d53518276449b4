/*
 * Checks which prompt a visitor gets: the overlay of a page, a plain dialog or the request for
 * consent. Fake overlays in the shared list `liveLoginModals` record their calls, while plain
 * dialogs are really rendered and read with `shownQuestion`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { shownQuestion } from '@/testing/shown'
import { auth } from '@/utils/auth'
import { HOUR_MS } from '#shared/durations'
import { answerLoginGuard, ensureLogin, liveLoginModals, requireLogin } from './loginGuard'
import { privacy } from '@/utils/privacy'

/** Replaces all login prompts by fake ones. The result lists which of them were shown, with their targets. */
function overlays(...pages: ('current' | 'covered' | 'broken')[]): string[] {
  const shown: string[] = []
  const modals = pages.map((page, index) => ({
    show: (target: string) => shown.push(`${index} ${target}`),
    reset() {},
    isCurrentPage() {
      if (page === 'broken') throw new Error()
      return page === 'current'
    },
  }))
  // Changes the array in place, because `loginGuard` reads this same array.
  liveLoginModals.splice(0, Infinity, ...modals)
  return shown
}

beforeEach(async () => {
  // Only `Date` is faked, so timeouts run as usual.
  vi.useFakeTimers({ toFake: ['Date'] })
  vi.setSystemTime(Date.now() + HOUR_MS)
  localStorage.clear()
  privacy.markAgreed()
  overlays()
  // Cancels dialogs left by the previous test and waits until they are gone, or the next test
  // would read an old question.
  document
    .querySelectorAll<HTMLButtonElement>('[role="alertdialog"] [type="button"]')
    .forEach((cancel) => cancel.click())
  await vi.waitFor(async () => expect(await shownQuestion()).toBe(''))
})

// The search runs from the newest overlay back. In the first case it skips 2, which is covered,
// and stops at 1. A check that throws counts as a match.
test.each([
  {
    rule: 'the newest overlay of the current page',
    pages: ['current', 'current', 'covered'] as const,
    shown: ['1 /a'],
  },
  { rule: 'an overlay whose page check fails', pages: ['current', 'broken'] as const, shown: ['1 /a'] },
])('$rule asks for the login', ({ pages, shown }) => {
  for (const ask of [requireLogin, answerLoginGuard]) {
    const seen = overlays(...pages)
    ask('/a')
    expect(seen).toEqual(shown)
  }
})

// The event falls back to the dialog only if the list is empty, whereas `requireLogin` does so
// whenever no overlay matches.
test('if only covered pages have an overlay, `requireLogin` opens a plain dialog, but the event does not', async () => {
  overlays('covered')
  answerLoginGuard('/a')
  expect(await shownQuestion()).toBe('')
  requireLogin('/a')
  expect(await shownQuestion()).toContain('您还没有登录，请先登录')
})

test('without any overlay, the event "globalLoginGuard" opens a plain dialog', async () => {
  answerLoginGuard()
  expect(await shownQuestion()).toContain('您还没有登录，请先登录')
})

test('in browse-only mode, the prompt for consent comes before the login', async () => {
  privacy.setBrowseMode()
  // This overlay would match, so the empty list below proves that consent is checked first.
  const shown = overlays('current')
  expect(ensureLogin()).toBe(false)
  expect(shown).toEqual([])
  expect(await shownQuestion()).toContain('该功能需要同意')
})

test('a logged-in user sees no prompt', () => {
  const shown = overlays('current')
  auth.beginSession('token-1', { userId: 1 })
  expect(ensureLogin()).toBe(true)
  expect(shown).toEqual([])
})

/*
 * Checks that a nested call restores the outer flag instead of clearing it, and that the outermost
 * call clears it.
 */
import { expect, test } from 'vitest'
import { hasInlineErrors, isQuiet, quietly, withInlineErrors } from './inlineErrors'

test.each([
  { run: withInlineErrors, applies: hasInlineErrors },
  { run: quietly, applies: isQuiet },
])('$run.name still applies after a nested call', ({ run, applies }) => {
  run(() => {
    run(() => {})
    expect(applies()).toBe(true)
  })
  expect(applies()).toBe(false)
})

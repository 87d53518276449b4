/*
 * Checks that `emit` goes on after a listener throws, and skips one removed during the same event.
 */
import { expect, test, vi } from 'vitest'
import * as events from './events'

test('a listener that throws or removes another one does not stop the rest', () => {
  const consoleError = vi.spyOn(console, 'error').mockImplementation(() => {})
  const calls: string[] = []
  events.on('saved', () => {
    // Declared only below, but this runs at `emit`, when it is set.
    removeSecond()
    throw new Error('broken')
  })
  const removeSecond = events.on('saved', () => calls.push('second'))
  events.on('saved', (name) => calls.push(name))

  events.emit('saved', 'third')
  expect(calls).toEqual(['third'])
  expect(consoleError).toHaveBeenCalledOnce()
})

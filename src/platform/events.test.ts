import { expect, test, vi } from 'vitest'
import * as events from './events'

test('a listener that throws, or removes others, disturbs nobody else', () => {
  const report = vi.spyOn(console, 'error').mockImplementation(() => {})
  const heard: string[] = []
  events.on('saved', () => {
    removeSecond()
    throw new Error('broken')
  })
  const removeSecond = events.on('saved', () => heard.push('second'))
  events.on('saved', (name) => heard.push(name))

  events.emit('saved', 'third')
  expect(heard).toEqual(['third'])
  expect(report).toHaveBeenCalledOnce()
})

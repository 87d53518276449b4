import { expect, test, vi } from 'vitest'
import { retryableImport } from './retryableImport'

test('where the browser blocks what sites keep, the parts of the app come from the server', async () => {
  const match = () => Promise.reject(new DOMException('denied', 'SecurityError'))
  vi.stubGlobal('caches', { match })
  vi.stubGlobal('fetch', async () => new Response(''))
  await expect(retryableImport(async () => 'page', ['assets/page.js'])).resolves.toBe('page')
  vi.unstubAllGlobals()
})

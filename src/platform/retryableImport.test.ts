/*
 * Checks that a rejected cache lookup counts as a miss, so that the file is fetched and the import
 * still runs.
 */
import { expect, test, vi } from 'vitest'
import { retryableImport } from './retryableImport'

test('loads files from the server if the browser blocks Cache Storage', async () => {
  const match = () => Promise.reject(new DOMException('denied', 'SecurityError'))
  vi.stubGlobal('caches', { match })
  vi.stubGlobal('fetch', async () => new Response(''))
  await expect(retryableImport(async () => 'page', ['assets/page.js'])).resolves.toBe('page')
  vi.unstubAllGlobals()
})

/*
 * Runs two builds of the service worker in turn against one fake Cache Storage, to check which
 * files a resumed installation downloads. Each start loads the worker's module anew, so only the
 * caches carry state from one start to the next.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { addressOf, pathOf } from './address'
import { hashOf } from './releases'

type Listener = (event: object) => void

/** Fake Cache Storage: cache name → URL → content. */
const stores = new Map<string, Map<string, string>>()
/**
 * Paths downloaded successfully; a failing one is not recorded.
 */
let requests: string[]
/** The download of this file fails. */
let failingPath: string

const cacheOf = (name: string) => stores.get(name) ?? stores.set(name, new Map()).get(name)!

const caches = {
  keys: async () => [...stores.keys()],
  delete: async (name: string) => stores.delete(name),
  // Without a cache name this searches all caches, as the reuse of unchanged files needs.
  match: async (url: string, { cacheName = '' } = {}) => {
    const found = (cacheName ? [cacheOf(cacheName)] : [...stores.values()]).find((files) => files.has(url))
    return found && new Response(found.get(url))
  },
  open: async (name: string) => ({
    keys: async () => [...cacheOf(name).keys()].map((url) => ({ url })),
    put: async (url: string, file: Response) => void cacheOf(name).set(url, await file.text()),
  }),
}

/** Starts the service worker of a build for one event, as the browser does. */
async function startWorker(id: string, names: string[], event: 'install' | 'message'): Promise<void> {
  const listeners: Record<string, Listener> = {}
  const files: Record<string, string> = {}
  // The content of a file is its own path, as in the fake `fetch`, so the hashes match.
  for (const name of names) files[name] = await hashOf(new TextEncoder().encode(name))
  vi.stubGlobal('BUILD', { id, versionCode: 1, files })
  vi.stubGlobal('self', {
    addEventListener: (name: string, listener: Listener) => (listeners[name] = listener),
    registration: { active: {} },
    clients: { claim: async () => {}, matchAll: async () => [{ id: 'page' }] },
    skipWaiting: async () => {},
  })
  // Without this, the second import would return the old module, with its old `BUILD` and no new
  // listeners.
  vi.resetModules()
  await import('./serviceWorker')

  let done: Promise<void> | undefined
  const waitUntil = (work: Promise<void>) => (done = work)
  listeners[event]!({ data: 'opened', source: { id: 'page' }, waitUntil })
  // A failed installation rejects here, which the test expects.
  await done
}

beforeEach(() => {
  vi.stubGlobal('caches', caches)
  vi.stubGlobal('navigator', { locks: { request: (_name: string, task: () => Promise<void>) => task() } })
  vi.stubGlobal('fetch', async (url: string) => {
    // The worker loads "index.html" from the root address, whose path is empty.
    const path = pathOf(url) || 'index.html'
    if (path === failingPath) throw new TypeError('Failed to fetch')
    requests.push(path)
    return new Response(path)
  })
})

test('an interrupted download of a new build resumes, even if the old worker has run in between', async () => {
  const [older, newer] = [
    ['index.html', 'a.js'],
    ['index.html', 'b.js', 'c.js', 'd.js'],
  ]
  requests = []
  failingPath = 'b.js'
  await startWorker('old', older, 'message')
  await expect(startWorker('new', newer, 'install')).rejects.toThrow('Failed to fetch')
  // The other downloads go on after the first failure, so the test waits for them.
  await vi.waitFor(() => expect(requests).toContain('c.js'))

  // The old worker removes unused releases here, but must spare the partly filled cache recorded
  // as "loading".
  await startWorker('old', older, 'message')
  requests = []
  failingPath = ''
  await startWorker('new', newer, 'install')
  // "c.js" and "d.js" are still cached; "index.html" comes last.
  expect(requests).toEqual(['b.js', 'index.html'])
  expect(cacheOf('app-1-new').has(addressOf('index.html'))).toBe(true)
})

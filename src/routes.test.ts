/*
 * Holds the route table against the page files and against the layers that pages name.
 */
import { expect, test } from 'vitest'
import { routes } from './routes'

/**
 * './pages/info/info.vue' becomes 'pages/info/info'.
 */
const files = Object.keys(import.meta.glob('./pages/*/*.vue')).map((file) => file.slice(2, -4))

test('the app has one entry page', () => {
  expect(routes.filter((route) => route.isEntry).map((route) => route.path)).toEqual(['pages/guide/launch'])
})

test('every route has a page file, and every page file a route', () => {
  // The set merges the progress strip's two routes.
  expect([...new Set(routes.map((route) => route.path))].sort()).toEqual(files.sort())
})

test('every layer of a page has a route', () => {
  const layers = routes.filter((route) => route.isLayer).map((route) => route.path)
  // Order and repeats count here.
  expect(routes.flatMap((route) => route.layers ?? []).map((layer) => layer.path)).toEqual(layers)
})

import { expect, test } from 'vitest'
import { routes } from './routes'

const files = Object.keys(import.meta.glob('./pages/*/*.vue')).map((file) => file.slice(2, -4))

test('the app starts on one page alone', () => {
  expect(routes.filter((route) => route.isEntry).map((route) => route.path)).toEqual(['pages/guide/launch'])
})

test('every page in the table has its file, and every file its place there', () => {
  expect([...new Set(routes.map((route) => route.path))].sort()).toEqual(files.sort())
})

test('every layer laid over a page is in the table', () => {
  const layers = routes.filter((route) => route.isLayer).map((route) => route.path)
  expect(routes.flatMap((route) => route.layers ?? []).map((layer) => layer.path)).toEqual(layers)
})

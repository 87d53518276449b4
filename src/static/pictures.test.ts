/*
 * Searches the raw text of all non-test sources for static picture paths and looks each up in
 * `pictures`.
 */
import { expect, test } from 'vitest'
import { pictures } from './pictures'

const sources = import.meta.glob<string>(['../**/*.{vue,ts}', '!../**/*.test.ts'], {
  eager: true,
  query: '?raw',
  import: 'default',
})

test('each picture path in the app has a drawing', () => {
  // Paths built with `${…}` are skipped, as the pattern excludes `$`.
  const missing = Object.entries(sources).flatMap(([file, text]) =>
    [...text.matchAll(/\/static\/[^'"`$\n]*?\.(?:png|svg|jpg)/g)]
      .filter(([name]) => !Object.hasOwn(pictures, name))
      .map(([name]) => `${name} in ${file}`),
  )
  expect(missing).toEqual([])
})

// Bundle size limits, in gzipped KB and in files. Unlike times, these figures are the same in every run.
import { readFileSync } from 'node:fs'
import { gzipSync } from 'node:zlib'

/** Limit for the scripts of a start: the app with its home page. */
const MAX_START_KB = 100
/** Limit for the chunk that many pages share. */
const MAX_COMMON_KB = 70
const MAX_PAGE_KB = 55
/** Scripts that a page may load in addition to those of the start and the common chunk. */
const MAX_PAGE_FILES = 12
const MIN_SHOWN_PER_GROUP = 3

/** Prints all figures over their limits and the largest others. Returns 1 if any is over. */
export function checkBundleSize() {
  const chunks = JSON.parse(readFileSync('dist/.vite/manifest.json', 'utf8'))
  const sizes = new Map()
  const size = (file) => {
    if (!sizes.has(file)) sizes.set(file, gzipSync(readFileSync(`dist/${file}`)).length / 1024)
    return sizes.get(file)
  }

  /** Script files that `key` loads, without those in `known`. */
  const filesOf = (key, known = new Set()) => {
    const files = new Set()
    const visit = (name) => {
      const { file, imports = [] } = chunks[name]
      if (files.has(file) || known.has(file)) return
      if (file.endsWith('.js')) files.add(file)
      imports.forEach(visit)
    }
    visit(key)
    return files
  }
  /** In an import cycle, one file runs before another that it imports. */
  const isInImportCycle = (key) => {
    const seen = new Set()
    const reaches = (name) =>
      (chunks[name].imports ?? []).some(
        (next) => next === key || (!seen.has(next) && seen.add(next) && reaches(next)),
      )
    return reaches(key)
  }
  const total = (files) => [...files].reduce((sum, file) => sum + size(file), 0)
  const largest = (figures) => figures.sort((a, b) => b.value - a.value)

  const start = filesOf('index.html')
  const commonKey = Object.keys(chunks).find((key) => chunks[key].name === 'common' && !key.endsWith('.css'))
  const common = commonKey ? filesOf(commonKey, start) : new Set()
  const known = new Set([...start, ...common])
  const pages = Object.keys(chunks)
    .filter((key) => key.startsWith('src/pages/') && chunks[key].isDynamicEntry)
    .map((name) => ({ name, files: filesOf(name, known) }))

  const cyclicFiles = Object.keys(chunks).filter(isInImportCycle).length
  const groups = [
    [{ name: 'in import cycles', value: cyclicFiles, limit: 0, unit: 'files' }],
    [{ name: 'the app with its home page', value: total(start), limit: MAX_START_KB, unit: 'KB' }],
    [{ name: 'the chunk that many pages share', value: total(common), limit: MAX_COMMON_KB, unit: 'KB' }],
    largest(pages.map(({ name, files }) => ({ name, value: total(files), limit: MAX_PAGE_KB, unit: 'KB' }))),
    largest(
      pages.map(({ name, files }) => ({ name, value: files.size, limit: MAX_PAGE_FILES, unit: 'files' })),
    ),
  ]
  const shown = groups.flatMap((figures) =>
    figures.filter(({ value, limit }, place) => place < MIN_SHOWN_PER_GROUP || value > limit),
  )
  for (const { name, value, limit, unit } of shown)
    console.log(
      `${value > limit ? 'over ' : 'ok   '} ${value.toFixed(1).padStart(6)} of ${limit} ${unit}  ${name}`,
    )
  return shown.some(({ value, limit }) => value > limit) ? 1 : 0
}

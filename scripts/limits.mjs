// How much script a start and a page may cost, in gzipped KB: exact figures, so they cannot flicker.
import { readFileSync } from 'node:fs'
import { gzipSync } from 'node:zlib'

const ENTRY_KB = 100
const HOME_KB = 200
const PAGE_KB = 55
const HOME = 'src/pages/index/index.vue'

/** Prints each figure that is over its limit, and the largest that are not; 1 when one is over. */
export function checkLimits() {
  const chunks = JSON.parse(readFileSync('dist/.vite/manifest.json', 'utf8'))
  const sizes = new Map()
  const size = (file) => {
    if (!sizes.has(file)) sizes.set(file, gzipSync(readFileSync(`dist/${file}`)).length / 1024)
    return sizes.get(file)
  }

  /** The script files that loading `key` brings, without those already there. */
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
  const total = (files) => [...files].reduce((sum, file) => sum + size(file), 0)

  const entry = filesOf('index.html')
  const home = chunks[HOME] ? new Set([...entry, ...filesOf(HOME, entry)]) : entry
  const pages = Object.keys(chunks)
    .filter((key) => key.startsWith('src/pages/') && key !== HOME)
    .map((key) => ({ name: key, kb: total(filesOf(key, home)), limit: PAGE_KB }))
    .sort((a, b) => b.kb - a.kb)

  const figures = [
    { name: 'entry script', kb: total(entry), limit: ENTRY_KB },
    { name: 'all script until the home feed shows', kb: total(home), limit: HOME_KB },
    ...pages,
  ]
  const over = figures.filter((figure) => figure.kb > figure.limit)
  const shown = [...new Set([...figures.slice(0, 5), ...over])]
  for (const { name, kb, limit } of shown)
    console.log(`${kb > limit ? 'over ' : 'ok   '} ${kb.toFixed(1).padStart(6)} of ${limit} KB  ${name}`)
  return over.length ? 1 : 0
}

// Finds names and paths in the guides, README and `docs/`, that the project no longer has.
import { readdirSync, readFileSync } from 'node:fs'

const FOLDERS = ['src', 'server', 'shared', 'scripts', 'e2e', 'docs', 'public']
const ROOT_FILES = ['README.md', 'package.json', 'index.html', 'vite.config.ts', 'playwright.config.ts']
const TEXT_FILE = /\.(ts|vue|mjs|css|sql|json|md|html|txt)$/
const TEST_FILE = /\.(test|spec)\.ts$/
const GUIDE = /^(README|docs\/.+)\.md$/

/** Code blocks with examples of the project's own code. Other blocks contain commands and settings. */
const EXAMPLE = /^```(ts|vue)$/
const COMMENT = /\/\*.*?\*\/|(?<=^|\s)\/\/.*?$/gms
const CALL = /([\w$]+)\(/g
const CONSTANT = /\b[A-Z][A-Z\d_]+\b/g
const CAMEL_CASE = /\b\w*[a-z][A-Z]\w*\b/g

/** Returns what a guide names and the project lacks, each with its line. */
export function unknownNames(guide, project) {
  // A guide may also use names that its own commands introduce, such as `systemctl`.
  const commands = guide.match(/^```(?!ts|vue).+?^```/gms) ?? []
  const known = { ...project, text: [project.text, ...commands].join('\n') }
  let block = ''
  return guide.split('\n').flatMap((line, index) => {
    const isFence = line.startsWith('```')
    if (isFence) block = block ? '' : line
    if (isFence || (block && !EXAMPLE.test(block))) return []

    const names = block ? unknownInCode(line, known) : unknownInText(line, known)
    return [...new Set(names)].map((name) => `${index + 1}: ${name}`)
  })
}

/** Collects the names that the project has. `files` maps paths to contents. */
export function indexProject(files) {
  const code = [...files].filter(([path]) => !path.endsWith('.md') && !TEST_FILE.test(path))
  const text = code.map(([, content]) => content.replace(COMMENT, '')).join('\n')
  const find = (pattern) => new Set(Array.from(text.matchAll(pattern), ([, name]) => name))
  const usable = find(/(?:^export const |env\.|')([A-Z][A-Z\d_]+)\b/gm) // by an import, or as a setting
  return {
    files,
    text,
    words: find(/([\w$]+)/g),
    called: find(CALL),
    privateConstants: new Set([...find(/^const ([A-Z][A-Z\d_]+)\b/gm)].filter((name) => !usable.has(name))),
  }
}

/** Checks the code spans in a line of text. In "`name` in `file.ts`" and "`name` (`file.ts`)", the file must have it. */
function unknownInText(line, project) {
  const spans = [...line.matchAll(/`([^`]+)`/g)]
  return spans.flatMap(({ 0: { length }, 1: span, index }, place) => {
    const next = spans[place + 1]
    const isInNext = next && ['in', '('].includes(line.slice(index + length, next.index).trim())
    const file = isInNext && /^\w+$/.test(span) && findFile(next[1], project)
    if (file) return new RegExp(`\\b${span}\\b`).test(file) ? [] : [`${span} in ${next[1]}`]
    if (isPath(span)) return hasPath(span, project) ? [] : [span]
    if (/^[a-z]+$/.test(span)) return project.text.includes(span) ? [] : [span]

    const hidden = (span.match(CONSTANT) ?? []).filter((name) => project.privateConstants.has(name))
    return [
      ...unknownInCode(span, project),
      ...hidden.map(
        (name) => `${name} (it isn't exported: add its file, as in "\`${name}\` in \`lists.ts\`")`,
      ),
    ]
  })
}

/** Checks called functions, constants and camel case. Other words may be arguments that an example makes up. */
function unknownInCode(code, { words, called }) {
  const calls = Array.from(code.replace(/'.*?'/g, "''").matchAll(CALL), ([, name]) => name)
  const names = [...(code.match(CONSTANT) ?? []), ...(code.match(CAMEL_CASE) ?? [])]
  return [...calls.filter((name) => !called.has(name)), ...names.filter((name) => !words.has(name))]
}

const isPath = (span) => /^[\w./#-]+$/.test(span) && (span.includes('/') || TEXT_FILE.test(span))

function findFile(name, { files }) {
  const path = [...files.keys()].find((known) => `/${known}`.endsWith(`/${name}`))
  return path && files.get(path)
}

/** Accepts files and folders, addresses that the code contains, and paths outside of the project, such as `/etc`. */
function hasPath(span, { files, text }) {
  const path = span.replace(/^\/(#\/)?|\/$/g, '')
  const isOwn = !span.startsWith('/') || [...FOLDERS, 'open', 'pages'].includes(path.split('/')[0])
  return (
    !isOwn || text.includes(path) || [...files.keys()].some((known) => `/${known}/`.includes(`/${path}/`))
  )
}

/** Prints the unknown names of all guides. Returns 1 if there are any. */
export function checkGuides() {
  const paths = FOLDERS.flatMap((folder) =>
    readdirSync(folder, { recursive: true }).map((name) => `${folder}/${name}`),
  )
  const read = (path) => [path, readFileSync(path, 'utf8')]
  const files = new Map([...ROOT_FILES, ...paths].filter((path) => TEXT_FILE.test(path)).map(read))
  const project = indexProject(files)
  const unknown = [...files]
    .filter(([path]) => GUIDE.test(path))
    .flatMap(([path, guide]) => unknownNames(guide, project).map((name) => `${path}:${name}`))
  if (unknown.length) console.error(['The guides name what the code lacks:', ...unknown].join('\n'))
  return unknown.length ? 1 : 0
}

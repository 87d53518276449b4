/*
 * Reads the Vue components below `src` once into a shared map, then looks up each component tag's
 * import and compares the classes on the tag with the selectors in that component's styles.
 * Matching is by regular expression on source text, so nothing is rendered.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { parse, type SFCDescriptor } from 'vue/compiler-sfc'

/**
 * Keys are relative to `src`, so `importsOf` must return paths in the same form.
 */
const files = new Map<string, SFCDescriptor>()
for (const path of readdirSync('src', { recursive: true, encoding: 'utf8' }))
  if (path.endsWith('.vue')) files.set(path, parse(readFileSync(join('src', path), 'utf8')).descriptor)

/** Names of the classes in a component's own styles. */
function styledClasses(path: string): Set<string> {
  const styles = files.get(path)?.styles.map(({ content }) => content.replace(/\/\*.*?\*\//gs, '')) ?? []
  // Only text directly before `{` counts, which leaves out declarations: `.a .b { margin: 0 }`
  // gives `.a .b `.
  const selectors = styles.flatMap((style) => style.match(/[^{};]+(?=\{)/g) ?? [])
  return new Set(selectors.flatMap((selector) => selector.match(/(?<=\.)[a-z][\w-]*/gi) ?? []))
}

/** Paths of the components that a file imports, also lazily, by name. */
function importsOf(path: string): Map<string, string> {
  const script = files.get(path)!.script?.content ?? ''
  const imports = script.matchAll(/(\w+)(?: from | = \w+\(\(\) => import\()'([^']+\.vue)'/g)
  const toPath = (from: string) => (from.startsWith('@/') ? from.slice(2) : join(dirname(path), from))
  return new Map([...imports].map(([, name, from]) => [name, toPath(from)]))
}

/** Components in a file's template, with the classes that they are given. */
function tagsOf(path: string): { name: string; classes: string[] }[] {
  // Quoted values are matched whole, so the `>` in `:if="a > b"` doesn't end the tag.
  const tags = files.get(path)!.template?.content.matchAll(/<([A-Z]\w+)((?:"[^"]*"|[^">])*)>/g) ?? []
  return [...tags].map(([, name, attributes]) => ({
    name,
    classes: [...attributes.matchAll(/\s:?class="([^"]*)"/g)].flatMap(
      ([, value]) => value.match(/[\w-]+/g) ?? [],
    ),
  }))
}

test('a component is given no class that its own styles use', () => {
  const clashes = [...files.keys()].flatMap((path) => {
    const imports = importsOf(path)
    return tagsOf(path).flatMap(({ name, classes }) => {
      // A tag without a matched import gets an empty set, so it can't clash.
      const styled = styledClasses(imports.get(name) ?? '')
      return classes.filter((one) => styled.has(one)).map((one) => `${path}: <${name} class="${one}">`)
    })
  })
  expect(clashes).toEqual([])
})

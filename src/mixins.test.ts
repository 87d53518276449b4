import { expect, test } from 'vitest'

interface Options {
  mixins?: Options[]
  methods?: object
  computed?: object
}

const files = import.meta.glob<{ default: Options }>('./**/*.vue', { eager: true })
const components = Object.entries(files).map(([path, file]) => ({ path, options: file.default }))

const levels = ({ mixins = [] }: Options): number => (mixins.length ? 1 + Math.max(...mixins.map(levels)) : 0)

/** The members that a mixin gives to its taker, each with the mixin that it comes from. */
function membersOf(mixin: Options): Map<string, Options> {
  const own = Object.keys({ ...mixin.methods, ...mixin.computed })
  return new Map([...takenBy(mixin), ...own.map((name) => [name, mixin] as const)])
}

const takenBy = ({ mixins = [] }: Options) => mixins.flatMap((mixin) => [...membersOf(mixin)])

/** Where two mixins of one taker bring the same name, the later one wins without a word. */
function clashesIn(taker: Options): string[] {
  const members = takenBy(taker)
  const clashes = members.filter(([name, from]) =>
    members.some(([other, owner]) => other === name && owner !== from),
  )
  return [...clashes.map(([name]) => name), ...(taker.mixins ?? []).flatMap(clashesIn)]
}

test('whoever reads a component finds all it uses within two levels of mixins', () => {
  const deep = components.filter(({ options }) => levels(options) > 2)
  expect(deep.map(({ path }) => path)).toEqual([])
})

test('the mixins of a component do not overwrite each other', () => {
  const clashing = components.map(({ path, options }) => [path, clashesIn(options)] as const)
  expect(clashing.filter(([, names]) => names.length)).toEqual([])
})

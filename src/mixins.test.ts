import { expect, test } from 'vitest'

interface Options {
  mixins?: Options[]
  methods?: object
  computed?: object
}

const files = import.meta.glob<{ default: Options }>('./**/*.vue', { eager: true })
const components = Object.entries(files).map(([path, file]) => ({ path, options: file.default }))

const mixinDepth = ({ mixins = [] }: Options): number =>
  mixins.length ? 1 + Math.max(...mixins.map(mixinDepth)) : 0

/** Methods and computed properties that a mixin adds to a component, each with the mixin that defines it. */
function membersOf(mixin: Options): Map<string, Options> {
  const own = Object.keys({ ...mixin.methods, ...mixin.computed })
  return new Map([...inheritedMembers(mixin), ...own.map((name) => [name, mixin] as const)])
}

const inheritedMembers = ({ mixins = [] }: Options) => mixins.flatMap((mixin) => [...membersOf(mixin)])

/** Members of the same name in two mixins of a component. Vue silently uses the last one. */
function conflictsIn(component: Options): string[] {
  const inherited = inheritedMembers(component)
  const conflicts = inherited.filter(([name, from]) =>
    inherited.some(([other, owner]) => other === name && owner !== from),
  )
  return [...conflicts.map(([name]) => name), ...(component.mixins ?? []).flatMap(conflictsIn)]
}

test('components use at most two levels of mixins', () => {
  const deep = components.filter(({ options }) => mixinDepth(options) > 2)
  expect(deep.map(({ path }) => path)).toEqual([])
})

test('mixins of one component have no members of the same name', () => {
  const conflicting = components.map(({ path, options }) => [path, conflictsIn(options)] as const)
  expect(conflicting.filter(([, names]) => names.length)).toEqual([])
})

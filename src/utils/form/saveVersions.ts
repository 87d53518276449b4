import type { SaveVersionFields } from '@/api/publishing'
import { randomId } from '@/utils/randomId'

/**
 * What a form knows of its saves. Each has a name, new and random, and replaces what its user has seen or sent: so the
 * server takes it once, and never puts it over something else.
 */
export interface SaveVersions {
  /** Of those that the form has heard of or sent. Any of them may have arrived. */
  names: string[]
  /** The last one sent, as long as nobody knows what has become of it. */
  last?: { name: string; words: string; isPublished: boolean }
  /** Its user was told that the entry is public. */
  knows: boolean
}

export const noVersions = (): SaveVersions => ({ names: [], knows: false })

/** Only what was sent last, and is the same to the letter, goes by its name again. */
export function withNextVersion(saves: SaveVersions, hash: string, isPublished: boolean): SaveVersions {
  const { last, names } = saves
  if (last?.words === hash && last.isPublished === isPublished) return saves
  const version = randomId()
  return { ...saves, names: [...names, version], last: { name: version, words: hash, isPublished } }
}

/** What goes along with the words. */
export const versionFields = ({ names, last, knows }: SaveVersions): SaveVersionFields => ({
  clientId: last!.name,
  over: names.filter((name) => name !== last!.name).join(),
  knows: Number(knows),
})

/** Its user has seen this save, and goes on from there. What is still on its way comes too late. */
export const rebaseOn = ({ names }: SaveVersions, version = '', knows = false): SaveVersions => ({
  names: [version, ...names.filter((other) => other !== version)].filter(Boolean),
  knows,
})

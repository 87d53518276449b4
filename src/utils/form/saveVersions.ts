import type { SaveVersionFields } from '@/api/publishing'
import { randomId } from '@/utils/randomId'

/**
 * Optimistic concurrency control: the version ids of a form's saves. Each save has a random id and may only
 * replace versions that its user has seen or sent.
 */
export interface SaveVersions {
  /** Ids of the versions that the form has loaded or sent. Any of them may be the current one. */
  names: string[]
  /** The last save, until its result is known. `words` is a hash of its content. */
  last?: { name: string; words: string; isPublished: boolean }
  /** The user knows that the entry is public. */
  knows: boolean
}

export const noVersions = (): SaveVersions => ({ names: [], knows: false })

/** Adds the id of the next save. A mere repetition keeps its id, so that the server accepts it only once. */
export function withNextVersion(saves: SaveVersions, hash: string, isPublished: boolean): SaveVersions {
  const { last, names } = saves
  if (last?.words === hash && last.isPublished === isPublished) return saves
  const version = randomId()
  return { ...saves, names: [...names, version], last: { name: version, words: hash, isPublished } }
}

export const versionFields = ({ names, last, knows }: SaveVersions): SaveVersionFields => ({
  clientId: last!.name,
  over: names.filter((name) => name !== last!.name).join(),
  knows: Number(knows),
})

/**
 * Continues from a version that the user has seen. The next save replaces all earlier ones, even if they
 * arrive late.
 */
export const rebaseOn = ({ names }: SaveVersions, version = '', knows = false): SaveVersions => ({
  names: [version, ...names.filter((other) => other !== version)].filter(Boolean),
  knows,
})

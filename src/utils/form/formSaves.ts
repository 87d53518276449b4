import type { SaveNames } from '@/api/publishing'
import { randomId } from '@/utils/randomId'

/**
 * What a form knows of its saves. Each has a name, new and random, and replaces what its user has seen or sent: so the
 * server takes it once, and never puts it over something else.
 */
export interface FormSaves {
  /** The save that the form has heard of last. */
  heard: string
  /** What it has sent since. Any of it may have arrived. */
  sent: string[]
  /** The last of these, as long as nobody knows what has become of it. */
  last?: { name: string; words: string; isPublished: boolean }
  /** Its user was told that the entry is public. */
  knows: boolean
}

export const noSaves = (): FormSaves => ({ heard: '', sent: [], knows: false })

/** Only what was sent last, and is the same to the letter, goes by its name again. */
export function withNext(saves: FormSaves, words: string, isPublished: boolean): FormSaves {
  const { last, sent } = saves
  if (last?.words === words && last.isPublished === isPublished) return saves
  const name = randomId()
  return { ...saves, sent: [...sent, name], last: { name, words, isPublished } }
}

/** What goes along with the words. */
export function namesToSend({ last, knows, ...saves }: FormSaves): SaveNames {
  const clientId = last!.name
  const over = namesIn(saves).filter((name) => name !== clientId)
  return { clientId, over: over.join(), knows: Number(knows) }
}

export const namesIn = ({ heard, sent }: Pick<FormSaves, 'heard' | 'sent'>): string[] =>
  [heard, ...sent].filter(Boolean)

/** Its user has seen this save, and goes on from there. What is still on its way comes too late. */
export const onTopOf = ({ sent }: FormSaves, heard = '', knows = false): FormSaves => ({
  heard,
  sent: sent.filter((name) => name !== heard),
  knows,
})

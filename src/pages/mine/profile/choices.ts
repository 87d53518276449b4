import type { DictEntry } from '@/api/mine'
import * as navigation from '@/platform/navigation'
import { goBackOr } from '@/utils/page/goBack'

export interface Choice extends DictEntry {
  /** Letter under which it is grouped. */
  initial?: string
  /** Only in search results. */
  parent?: DictEntry
}

/** A missing initial is taken from a Latin name; other names without one come first, under "#". */
export function sortedByInitial(choices: Choice[]): Choice[] {
  return choices
    .map((choice) => ({ ...choice, initial: choice.initial || latinInitial(choice.name) }))
    .sort((one, other) => Number(one.initial > other.initial) - Number(one.initial < other.initial))
}

const latinInitial = (name: string): string => (/^[a-z]/i.test(name) ? name[0]!.toUpperCase() : '#')

/** An editor that opens a `ChoicePicker`. */
export interface ChoiceTaker {
  /** Receives the selected names, beginning with the first level. */
  takeChoice(names: string[]): void
}

/** Returns the choice to the editor below, and closes the picker. */
export async function returnChoice(names: string[]): Promise<void> {
  const below = navigation.pages().at(-2)?.vm as Partial<ChoiceTaker> | undefined
  below?.takeChoice?.(names)
  await goBackOr('/pages/mine/edit')
}

import type { DictEntry } from '@/api/mine'
import * as navigation from '@/platform/navigation'
import { goBackOr } from '@/utils/page/goBack'

/** Something to choose. */
export interface Choice extends DictEntry {
  /** Its group, such as "H". */
  initial?: string
  /** What it lies in, for what a search has found. */
  parent?: DictEntry
}

/** In the order of their initials; names that begin with a Latin letter need none, the others come first, below "#". */
export function byInitial(choices: Choice[]): Choice[] {
  return choices
    .map((choice) => ({ ...choice, initial: choice.initial || latinInitial(choice.name) }))
    .sort((one, other) => Number(one.initial > other.initial) - Number(one.initial < other.initial))
}

const latinInitial = (name: string): string => (/^[a-z]/i.test(name) ? name[0]!.toUpperCase() : '#')

/** An editor that opens a picker. */
export interface ChoiceTaker {
  /** Gets the names of what was chosen, the widest first. */
  takeChoice(names: string[]): void
}

/** Gives a choice to the editor below and goes back to it. */
export async function handBack(names: string[]): Promise<void> {
  const below = navigation.pages().at(-2)?.vm as Partial<ChoiceTaker> | undefined
  below?.takeChoice?.(names)
  await goBackOr('/pages/mine/edit')
}

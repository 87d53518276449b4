/** What browsers give for a key that an input method has used, also when its word has ended by then. */
const USED = 229

/** Whether a key belongs to the input method: Enter takes the word on offer, Escape drops it. */
export const isForInputMethod = ({ isComposing, keyCode }: KeyboardEvent): boolean =>
  isComposing || keyCode === USED // Safari ends the word before it tells of the Enter that took it

/** For the Enter of a field that is done with it: the keyboard goes, which may cover what was found. */
export function leaveField(event: KeyboardEvent): void {
  if (!isForInputMethod(event)) (event.target as HTMLElement).blur()
}

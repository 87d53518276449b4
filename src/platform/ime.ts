import { platform } from './system'

/** What browsers give for a key that an input method has used, also when its word has ended by then. */
const IME_KEY_CODE = 229

/**
 * Whether a key belongs to the input method: Enter takes the word on offer, Escape drops it. Safari ends the word before
 * it tells of the Enter that took it. On Android an Enter of its own, such as "发送" on the keyboard, may come while an
 * English word is still being composed.
 */
export const isImeKey = ({ isComposing, keyCode }: KeyboardEvent): boolean =>
  keyCode === IME_KEY_CODE || (isComposing && platform !== 'android')

/** For the Enter of a field that is done with it: the keyboard goes, which may cover what was found. */
export function blurField(event: KeyboardEvent): void {
  if (!isImeKey(event)) (event.target as HTMLElement).blur()
}

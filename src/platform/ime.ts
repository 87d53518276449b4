import { platform } from './system'

/** The `keyCode` of keys that an IME has processed, even if its composition has already ended. */
const IME_KEY_CODE = 229

/**
 * Whether a key press belongs to the IME, such as Enter to accept a word, which Safari reports only after the
 * composition. On Android, an Enter during a composition is the user's own, from the key "发送".
 */
export const isImeKey = ({ isComposing, keyCode }: KeyboardEvent): boolean =>
  keyCode === IME_KEY_CODE || (isComposing && platform !== 'android')

/** Handles Enter in a one-line field: closes the keyboard, which may cover search results. */
export function blurField(event: KeyboardEvent): void {
  if (!isImeKey(event)) (event.target as HTMLElement).blur()
}

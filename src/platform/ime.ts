import { platform } from './system'

/** The `keyCode` of keys that an IME has processed, even if its composition has already ended. */
const IME_KEY_CODE = 229

/**
 * Whether a key press is meant for the IME, such as Enter to accept a word. Safari reports that one only after the
 * composition has ended. On Android, Enter during a composition is the keyboard's "发送" key, meant for the app.
 */
export const isImeKey = ({ isComposing, keyCode }: KeyboardEvent): boolean =>
  keyCode === IME_KEY_CODE || (isComposing && platform !== 'android')

/** Handles Enter in a one-line field: closes the keyboard, which may cover search results. */
export function blurField(event: KeyboardEvent): void {
  if (!isImeKey(event)) (event.target as HTMLElement).blur()
}

/*
 * Plays a sound through an audio element, starting at once, and passes the element's events to the
 * caller's callbacks until `release` silences them.
 */
import { PlatformError } from '../errors'

export interface SoundEvents {
  play(): void
  pause(): void
  end(): void
  error(error: PlatformError): void
}

/** A playing sound. After `release` it reports no more events. */
export interface Sound {
  play(): void
  pause(): void
  release(): void
}

export function playSound(url: string, on: SoundEvents): Sound {
  const audio = new Audio(url)
  let isReleased = false
  const report = (callback: () => void) => () => {
    if (!isReleased) callback()
  }
  const fail = report(() => on.error(new PlatformError('playSound', 'not supported')))
  audio.onplay = report(on.play)
  // The browser also fires `pause` when a sound reaches its end. `ended` is already true then, so
  // only `end` is reported.
  audio.onpause = report(() => audio.ended || on.pause())
  audio.onended = report(on.end)
  audio.onerror = fail

  const play = () =>
    void audio.play().catch(({ name }: Error) => {
      if (name !== 'AbortError') fail() // `AbortError`: paused before it started
    })
  play()
  return {
    play,
    pause: () => audio.pause(),
    release() {
      // Set before `pause()`, whose event would otherwise still be reported.
      isReleased = true
      audio.pause()
      audio.removeAttribute('src')
      audio.load() // stops the download
    },
  }
}

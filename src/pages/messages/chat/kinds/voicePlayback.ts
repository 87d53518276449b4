import { reactive } from 'vue'
import * as dialogs from '@/platform/dialogs'
import { playSound, type Sound } from '@/platform/media'
import { logger } from '@/utils/logger'
import { type ListedMessage, messageKey } from '../listedMessage'

/** The voice message or video that is playing: one at a time. */
const playing = reactive({ key: null as PropertyKey | null, isPaused: false })

let sound: Sound | null = null

export const isPlaying = (message: ListedMessage): boolean =>
  playing.key === messageKey(message) && !playing.isPaused

/** Plays a voice message. Further taps pause and resume it. */
export function playVoice(message: ListedMessage): void {
  if (!message.imageUrl) return dialogs.toast('语音数据异常，无法播放')
  if (playing.key === messageKey(message)) return playing.isPaused ? sound?.play() : sound?.pause()

  stopVoicePlayback()
  playing.key = messageKey(message)
  sound = playSound(message.imageUrl, {
    play: () => (playing.isPaused = false),
    pause: () => (playing.isPaused = true),
    end: stopVoicePlayback,
    error(error) {
      logger.warn('[voice] 播放失败:', error)
      dialogs.toast('播放失败')
      stopVoicePlayback()
    },
  })
}

/** Plays or pauses a video message, whose player follows `isPlaying`. */
export function toggleVideo(message: ListedMessage): void {
  const key = messageKey(message)
  if (playing.key === key) playing.isPaused = !playing.isPaused
  else {
    stopVoicePlayback()
    playing.key = key
  }
}

export const pausePlayback = (): void => void (playing.isPaused = true)

/** Stops voice messages and videos. */
export function stopVoicePlayback(): void {
  sound?.release()
  sound = null
  Object.assign(playing, { key: null, isPaused: false })
}

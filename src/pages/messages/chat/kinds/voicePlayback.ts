import { reactive } from 'vue'
import * as dialogs from '@/platform/dialogs'
import { playSound, type Sound } from '@/platform/media'
import { logger } from '@/utils/logger'
import { type ListedMessage, messageKey } from '../listedMessage'

/** The voice message that plays: one at a time. */
const playing = reactive({ key: null as PropertyKey | null, isPaused: false })

let sound: Sound | null = null

export const isVoicePlaying = (message: ListedMessage): boolean =>
  playing.key === messageKey(message) && !playing.isPaused

/** Plays a voice message; a further tap pauses it, and the next one goes on. */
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

export function stopVoicePlayback(): void {
  sound?.release()
  sound = null
  Object.assign(playing, { key: null, isPaused: false })
}

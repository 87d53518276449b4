import { defineComponent, markRaw, shallowReactive } from 'vue'
import { DanmakuEngine, type FlyingDanmaku } from './DanmakuEngine'
import {
  type DanmakuSettings,
  defaultSettings,
  loadDanmakuSettings,
  saveDanmakuSettings,
} from './danmakuSettings'
import type { PlayerVariant } from '../variant'

/** The lines over the video, and what the viewer has chosen for them. */
export const danmakuMixin = ({ keepsDanmakuSettings }: PlayerVariant) =>
  defineComponent({
    data() {
      const chosen = keepsDanmakuSettings
        ? loadDanmakuSettings()
        : { enabled: true, values: defaultSettings() }
      return {
        danmakuEnabled: chosen.enabled,
        /** The viewer wants to see this video without them. */
        danmakuCleared: false,
        danmakuSettings: chosen.values,
        danmaku: markRaw(new DanmakuEngine(shallowReactive<FlyingDanmaku[]>([]), chosen.values)),
      }
    },

    methods: {
      /** From the row below a video on its side; holds until the player closes. */
      toggleDanmaku(): void {
        this.danmakuEnabled = !this.danmakuEnabled
        if (this.danmakuEnabled) this.danmakuCleared = false
      },

      switchDanmaku(): void {
        this.danmakuEnabled = !this.danmakuEnabled
        this._keepDanmakuSettings()
      },

      setDanmaku(key: keyof DanmakuSettings, value: number): void {
        this.danmakuSettings[key] = value
        this._keepDanmakuSettings()
      },

      _keepDanmakuSettings(): void {
        if (keepsDanmakuSettings)
          saveDanmakuSettings({ enabled: this.danmakuEnabled, values: this.danmakuSettings })
      },
    },
  })

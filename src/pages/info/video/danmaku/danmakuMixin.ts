/*
 * Gives a player component its danmaku engine and the settings that control it. The variant
 * decides whether settings are loaded from and saved to the device, or start from the defaults and
 * last as long as the component.
 */
import { defineComponent, markRaw, shallowReactive } from 'vue'
import { DanmakuEngine, type FlyingDanmaku } from './DanmakuEngine'
import {
  type DanmakuSettings,
  defaultSettings,
  loadDanmakuSettings,
  saveDanmakuSettings,
} from './danmakuSettings'
import type { PlayerVariant } from '../variant'

/** Danmaku of the player: engine and settings. */
export const danmakuMixin = ({ keepsDanmakuSettings }: PlayerVariant) =>
  defineComponent({
    data() {
      const chosen = keepsDanmakuSettings
        ? loadDanmakuSettings()
        : { enabled: true, values: defaultSettings() }
      // The engine and `danmakuSettings` share the object `chosen.values`, so a changed setting
      // reaches the engine without a copy. Replacing the object would cut that link.
      return {
        danmakuEnabled: chosen.enabled,
        /** Hides danmaku for the current video only. */
        danmakuCleared: false,
        danmakuSettings: chosen.values,
        danmaku: markRaw(new DanmakuEngine(shallowReactive<FlyingDanmaku[]>([]), chosen.values)),
      }
    },

    methods: {
      /** The switch of landscape mode, which doesn't store the change. */
      toggleDanmaku(): void {
        this.danmakuEnabled = !this.danmakuEnabled
        if (this.danmakuEnabled) this.danmakuCleared = false
      },

      toggleDanmakuSetting(): void {
        this.danmakuEnabled = !this.danmakuEnabled
        this._saveDanmakuSettings()
      },

      setDanmaku(key: keyof DanmakuSettings, value: number): void {
        // Lines already flying keep their size and speed, which `launch` copied; only later ones
        // change.
        this.danmakuSettings[key] = value
        this._saveDanmakuSettings()
      },

      _saveDanmakuSettings(): void {
        if (keepsDanmakuSettings)
          saveDanmakuSettings({ enabled: this.danmakuEnabled, values: this.danmakuSettings })
      },
    },
  })

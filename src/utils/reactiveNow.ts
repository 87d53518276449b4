import { customRef } from 'vue'
import * as device from '@/platform/device'
import { serverNow } from './serverTime'

const TICK_MS = 30_000

let tick = (): void => {}
let timer: ReturnType<typeof setInterval> | undefined
let isRunning = false

const now = customRef((track, trigger) => {
  tick = trigger
  return {
    get() {
      track()
      return serverNow()
    },
    set() {},
  }
})

/**
 * The server's time as a reactive value: relative times such as "3分钟前" update as time passes. All components
 * share one timer, which stops while the app is hidden.
 */
export function reactiveNow(): number {
  if (!isRunning) start()
  return now.value
}

function start(): void {
  isRunning = true
  timer = setInterval(tick, TICK_MS)
  device.onVisibilityChange((isVisible) => {
    clearInterval(timer)
    if (!isVisible) return
    tick()
    timer = setInterval(tick, TICK_MS)
  })
}

import { createApp, reactive } from 'vue'
import { onSystemBack } from '../systemBack'
import DialogLayer from './DialogLayer.vue'
import type { DialogState, ModalAnswer, ModalOptions } from './types'

const TOAST_MS = 1500

const state = reactive<DialogState>({ toast: null, loading: null, modals: [] })
const host = document.createElement('div')
let toastTimer: ReturnType<typeof setTimeout> | undefined
let lastId = 0

/** A short message that takes no touches and goes by itself; a new one replaces it. */
export function toast(text: string, { duration = TOAST_MS } = {}): void {
  attach()
  clearTimeout(toastTimer)
  state.toast = { id: ++lastId, text, duration }
  toastTimer = setTimeout(() => (state.toast = null), duration)
}

/** Finds the place of a toast anew: the page below it has changed. */
export function placeToast(): void {
  if (state.toast) state.toast = { ...state.toast }
}

/** Shows that something runs, or changes the text of it. With `mask` nothing below takes touches until it ends. */
export function showLoading(text: string, { mask = state.loading?.mask ?? false } = {}): void {
  attach()
  state.loading = { text, mask }
}

export function hideLoading(): void {
  state.loading = null
}

/** Says that one has to wait, where nothing says so yet. The returned function ends this and nothing else. */
export function showWaiting(): () => void {
  if (state.loading) return () => {}

  showLoading('加载中...')
  const own = state.loading
  return () => {
    if (state.loading === own) hideLoading()
  }
}

/** Asks the user. Cancel and system back answer `confirmed: false`; without cancel only the button closes it. */
export function modal(options: ModalOptions): Promise<ModalAnswer> {
  attach()
  return new Promise((resolve) => {
    const id = ++lastId
    const canCancel = options.showCancel ?? true

    const answer = (confirmed: boolean, text = '', isDismissed?: boolean) => {
      stopListening()
      state.modals = state.modals.filter((modal) => modal.id !== id)
      resolve({ confirmed, text, isDismissed })
    }
    const stopListening = onSystemBack(() => {
      if (canCancel) answer(false, '', true)
      return true
    })

    state.modals.push({
      id,
      title: options.title ?? '',
      content: options.content ?? '',
      confirmText: options.confirmText || '确定',
      cancelText: canCancel ? options.cancelText || '取消' : '',
      input: options.input,
      answer,
    })
  })
}

/** The dialogs stand beside the pages in the app's column, whatever happens to the pages. */
function attach(): void {
  if (host.isConnected) return
  if (!host.hasChildNodes()) createApp(DialogLayer, { state }).mount(host)
  ;(document.getElementById('app') ?? document.body).append(host)
}

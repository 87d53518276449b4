import { createApp, reactive } from 'vue'
import { onSystemBack } from '../systemBack'
import DialogLayer from './DialogLayer.vue'
import type { DialogState, ModalAnswer, ModalOptions } from './types'

const TOAST_MS = 1500

const state = reactive<DialogState>({ toast: null, loading: null, modals: [] })
const host = document.createElement('div')
let toastTimer: ReturnType<typeof setTimeout> | undefined
let lastId = 0

/** Shows a short message that lets touches through and disappears by itself. A new one replaces it. */
export function toast(text: string, { duration = TOAST_MS } = {}): void {
  attach()
  clearTimeout(toastTimer)
  state.toast = { id: ++lastId, text, duration }
  toastTimer = setTimeout(() => (state.toast = null), duration)
}

/** Places an open toast again after the page below it has changed. */
export function repositionToast(): void {
  if (state.toast) state.toast = { ...state.toast }
}

/** Shows a loading box, or changes its text. With `mask`, the page is blocked until the box is hidden. */
export function showLoading(text: string, { mask = state.loading?.mask ?? false } = {}): void {
  attach()
  state.loading = { text, mask }
}

export function hideLoading(): void {
  state.loading = null
}

/** Shows a loading box unless there is one already. The returned function hides only this one. */
export function showLoadingIfIdle(): () => void {
  if (state.loading) return () => {}

  showLoading('加载中...')
  const own = state.loading
  return () => {
    if (state.loading === own) hideLoading()
  }
}

/**
 * Opens a modal dialog. Cancel and system back answer `confirmed: false`; without a cancel button, only confirming
 * closes it.
 */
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

/** Mounts the dialogs beside the pages, so that they stay open when pages change. */
function attach(): void {
  if (host.isConnected) return
  if (!host.hasChildNodes()) createApp(DialogLayer, { state }).mount(host)
  ;(document.getElementById('app') ?? document.body).append(host)
}

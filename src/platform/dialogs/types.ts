export interface ModalOptions {
  title?: string
  content?: string
  confirmText?: string
  cancelText?: string
  showCancel?: boolean
  /** Adds a text field of one line. */
  input?: { placeholder?: string }
}

export interface ModalAnswer {
  confirmed: boolean
  /** What was typed, when there was a field. */
  text: string
  /** Closed by system back: neither button was chosen. */
  isDismissed?: boolean
}

export interface OpenModal {
  id: number
  title: string
  content: string
  confirmText: string
  /** Only `ConfirmDialog` sets it. */
  confirmColor?: string
  /** Empty: the user has no way to cancel. */
  cancelText: string
  input?: { placeholder?: string }
  answer(confirmed: boolean, text?: string): void
}

export interface DialogState {
  toast: { id: number; text: string; duration: number } | null
  loading: { text: string; mask: boolean } | null
  modals: OpenModal[]
}

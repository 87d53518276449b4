export interface ModalOptions {
  title?: string
  content?: string
  confirmText?: string
  cancelText?: string
  showCancel?: boolean
  /** Adds a one-line text field. */
  input?: { placeholder?: string }
}

export interface ModalAnswer {
  confirmed: boolean
  /** The text typed into the field; empty without one. */
  text: string
  /** Closed by system back instead of a button. */
  isDismissed?: boolean
}

export interface OpenModal {
  id: number
  title: string
  content: string
  /** Added to the dialog's accessible name. */
  about?: string
  confirmText: string
  confirmColor?: string
  /** Empty: the dialog can't be cancelled. */
  cancelText: string
  input?: { placeholder?: string }
  answer(confirmed: boolean, text?: string): void
}

export interface DialogState {
  toast: { id: number; text: string; duration: number } | null
  loading: { text: string; mask: boolean } | null
  modals: OpenModal[]
}

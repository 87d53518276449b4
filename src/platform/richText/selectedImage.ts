import type { Node } from 'prosemirror-model'
import { Plugin, PluginKey, TextSelection } from 'prosemirror-state'
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view'

/**
 * Caret moves within this time after a tap on an image are ignored: browsers may put the caret before the image or on
 * another line.
 */
const CARET_GUARD_MS = 400

/** The selected image, and when it was tapped. */
const key = new PluginKey<{ pos: number; tappedAt: number } | null>('chosenPicture')

/** Selects the image at `pos`. The caret goes right after it, so that typed text doesn't replace it. */
export function selectImage(view: EditorView, pos: number): void {
  const { doc, tr } = view.state
  const caret = TextSelection.create(doc, pos + 1)
  view.dispatch(tr.setSelection(caret).setMeta(key, { pos, tappedAt: Date.now() }).scrollIntoView())
}

function onClick(view: EditorView, _pos: number, node: Node, imagePos: number): boolean {
  if (node.type.name !== 'img') return false
  view.focus() // a tap on an image doesn't focus the editor
  selectImage(view, imagePos)
  return true
}

/** Plugin that marks a tapped image, so that the next "delete" removes it. */
export const selectedImagePlugin = new Plugin({
  key,

  state: {
    init: () => null,
    apply: (change, chosen) =>
      change.getMeta(key) ?? (change.selectionSet || change.docChanged ? null : chosen),
  },

  props: {
    decorations(state) {
      const chosen = key.getState(state)
      if (!chosen) return
      return DecorationSet.create(state.doc, [
        Decoration.node(chosen.pos, chosen.pos + 1, { class: 'chosen' }),
      ])
    },

    handleClickOn: onClick,
    handleDoubleClickOn: onClick,
    handleTripleClickOn: onClick,

    createSelectionBetween(view, { doc }) {
      const chosen = key.getState(view.state)
      const isFromTap = chosen && doc === view.state.doc && Date.now() - chosen.tappedAt < CARET_GUARD_MS
      return isFromTap ? view.state.selection : null
    },

    handleDOMEvents: {
      beforeinput(view, event) {
        const chosen = key.getState(view.state)
        if (!chosen || !event.cancelable || !event.inputType.startsWith('deleteContent')) return false
        event.preventDefault()
        view.dispatch(view.state.tr.delete(chosen.pos, chosen.pos + 1))
        return true
      },
    },
  },
})

import type { Node } from 'prosemirror-model'
import { Plugin, PluginKey, TextSelection } from 'prosemirror-state'
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view'

/** So long after a tap the browser may still place the caret by itself: before the picture, or in another line. */
const TAP_MS = 400

/** Where the chosen picture stands, and when it was tapped. */
const key = new PluginKey<{ place: number; at: number } | null>('chosenPicture')

/**
 * Chooses the picture that stands there. The caret goes right behind it, so that no letter takes its place, whatever
 * keyboard it comes from.
 */
export function choosePicture(view: EditorView, place: number): void {
  const { doc, tr } = view.state
  const caret = TextSelection.create(doc, place + 1)
  view.dispatch(tr.setSelection(caret).setMeta(key, { place, at: Date.now() }).scrollIntoView())
}

function chooseTapped(view: EditorView, _place: number, node: Node, start: number): boolean {
  if (node.type.name !== 'img') return false
  view.focus() // a tap on a picture alone doesn't begin the writing
  choosePicture(view, start)
  return true
}

/** A tapped picture is marked, and the next "delete" takes it away. */
export const chosenPicture = new Plugin({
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
        Decoration.node(chosen.place, chosen.place + 1, { class: 'chosen' }),
      ])
    },

    handleClickOn: chooseTapped,
    handleDoubleClickOn: chooseTapped,
    handleTripleClickOn: chooseTapped,

    createSelectionBetween(view, { doc }) {
      const chosen = key.getState(view.state)
      const isOfTap = chosen && doc === view.state.doc && Date.now() - chosen.at < TAP_MS
      return isOfTap ? view.state.selection : null
    },

    handleDOMEvents: {
      beforeinput(view, event) {
        const chosen = key.getState(view.state)
        if (!chosen || !event.cancelable || !event.inputType.startsWith('deleteContent')) return false
        event.preventDefault()
        view.dispatch(view.state.tr.delete(chosen.place, chosen.place + 1))
        return true
      },
    },
  },
})

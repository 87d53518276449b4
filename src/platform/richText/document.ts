import { DOMParser as HtmlReader, DOMSerializer, type Node, Schema } from 'prosemirror-model'
import { protectTypedEntities, resolveDoubleEscapes } from '#shared/htmlEntities'

const leaf = { group: 'inline', inline: true, selectable: false }

/** The document schema: paragraphs, line breaks and images. Pasted content is reduced to these. */
export const schema = new Schema({
  nodes: {
    doc: { content: 'p+' },
    text: { group: 'inline' },
    p: { content: 'inline*', parseDOM: [{ tag: 'p' }, { tag: 'tr' }], toDOM: () => ['p', 0] },
    br: { ...leaf, leafText: () => '\n', parseDOM: [{ tag: 'br' }], toDOM: () => ['br'] },
    img: {
      ...leaf,
      attrs: { src: {}, width: { default: null } },
      parseDOM: [
        {
          tag: 'img[src]',
          getAttrs: (img) => ({ src: img.getAttribute('src'), width: img.getAttribute('width') }),
        },
      ],
      toDOM: ({ attrs }) => ['img', { ...attrs, referrerpolicy: 'no-referrer' }],
    },
  },
})

/** An inert document, which loads no images. */
const inertDocument = document.implementation.createHTMLDocument()

export interface EditorText {
  html: string
  text: string
}

/** HTML and plain text of a document; both are "" if it is blank. */
export function editorTextOf(doc: Node): EditorText {
  const box = inertDocument.createElement('div')
  DOMSerializer.fromSchema(schema).serializeFragment(doc.content, { document: inertDocument }, box)
  const text = doc.textBetween(0, doc.content.size, '\n')
  const html = protectTypedEntities(box.innerHTML)
  return text.trim() || box.querySelector('img') ? { html, text } : { html: '', text: '' }
}

/** Parses stored HTML. Double escapes are resolved, as they are for readers, and repeated spaces kept. */
export function documentOf(html: string): Node {
  const source = resolveDoubleEscapes(html).replace(/(^|>)\s*\n\s*/g, '$1')
  const { body } = new DOMParser().parseFromString(normalizeHtml(source), 'text/html')
  return HtmlReader.fromSchema(schema).parse(body, { preserveWhitespace: true })
}

/** Removes the invisible line break at the end of a paragraph, and separates table cells by a space. */
export const normalizeHtml = (html: string): string =>
  html.replace(/<br[^>]*>\s*(?=<\/p>)/gi, '').replace(/<\/t[dh]>/gi, ' $&')

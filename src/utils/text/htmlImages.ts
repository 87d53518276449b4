/** Pages that load their pictures late keep the real address in one of these, and a placeholder in `src`. */
const LAZY_SRC_ATTRS = [
  'data-src',
  'data-original',
  'data-lazy-src',
  'data-actualsrc',
  'data-echo',
  'data-url',
  '_src',
]

/** A shorter data URL is the placeholder of a picture that loads late. */
const MAX_PLACEHOLDER_CHARS = 2048

/** A whole tag, also with ">" inside a value. */
export const IMG_TAG = /<img(?!\w)(?:"[^"]*"|'[^']*'|[^'">])*>/gi

/** One attribute after the other, so that a name inside a value is not taken for one. */
const ATTRIBUTE = /([\w-]+)(\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]*)))?/g

/** The value of an attribute in the text of one tag; empty when there is none. */
export function readHtmlAttr(tag: string, name: string): string {
  for (const [, found, hasValue, double, single, bare] of tag.matchAll(ATTRIBUTE))
    if (hasValue && found.toLowerCase() === name.toLowerCase()) return (double ?? single ?? bare).trim()
  return ''
}

export function isUsableImageSrc(src: string): boolean {
  if (/^data:/i.test(src)) return src.length > MAX_PLACEHOLDER_CHARS
  return src !== '' && !/^(about:blank|javascript:)/i.test(src)
}

/** Where the picture of an img tag really is; empty when the tag shows none. */
export function pickImageSrc(tag: string): string {
  const sources = ['src', ...LAZY_SRC_ATTRS].map((name) => readHtmlAttr(tag, name))
  return sources.find(isUsableImageSrc) ?? ''
}

/** The same HTML with pictures that show as they are: each has its real address, or is gone. */
export function normalizeHtmlImages(html: string | null | undefined): string {
  return (html ?? '').replace(IMG_TAG, (tag) => {
    const src = pickImageSrc(tag)
    return src && withSource(tag, src)
  })
}

/** Other sites often refuse a picture to a page that names itself. Scripts inside the tag are dropped. */
function withSource(tag: string, src: string): string {
  const source = `src="${src.replaceAll('"', '&quot;')}"`
  const missing = new Set(['referrerpolicy="no-referrer"', source])
  const attributes = tag
    .slice('<img'.length)
    .replace(ATTRIBUTE, (attribute, name: string, value?: string) => {
      if (/^on/i.test(name)) return ''
      if (/^referrerpolicy$/i.test(name)) missing.delete('referrerpolicy="no-referrer"')
      return /^src$/i.test(name) && value && missing.delete(source) ? source : attribute
    })
  return missing.size ? ['<img', ...missing].join(' ') + attributes : tag.slice(0, '<img'.length) + attributes
}

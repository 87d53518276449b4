/** Lazy-loading pages store the real address in one of these attributes, and a placeholder in `src`. */
const LAZY_SRC_ATTRS = [
  'data-src',
  'data-original',
  'data-lazy-src',
  'data-actualsrc',
  'data-echo',
  'data-url',
  '_src',
]

/** Maximum length of a data URL that counts as a lazy-loading placeholder. */
const MAX_PLACEHOLDER_CHARS = 2048

/** An `img` tag, also with ">" inside a value. */
export const IMG_TAG = /<img(?!\w)(?:"[^"]*"|'[^']*'|[^'">])*>/gi

/** Matches whole attributes, so that a name inside a value isn't mistaken for one. */
const ATTRIBUTE = /([\w-]+)(\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]*)))?/g

/** Value of an attribute in the text of a tag; empty if it is missing. */
export function readHtmlAttr(tag: string, name: string): string {
  for (const [, found, hasValue, double, single, bare] of tag.matchAll(ATTRIBUTE))
    if (hasValue && found.toLowerCase() === name.toLowerCase()) return (double ?? single ?? bare).trim()
  return ''
}

export function isUsableImageSrc(src: string): boolean {
  if (/^data:/i.test(src)) return src.length > MAX_PLACEHOLDER_CHARS
  return src !== '' && !/^(about:blank|javascript:)/i.test(src)
}

/** Real address of an `img` tag's picture; empty if it shows none. */
export function pickImageSrc(tag: string): string {
  const sources = ['src', ...LAZY_SRC_ATTRS].map((name) => readHtmlAttr(tag, name))
  return sources.find(isUsableImageSrc) ?? ''
}

/** Gives each picture its real address, and removes those without one. */
export function normalizeHtmlImages(html: string | null | undefined): string {
  return (html ?? '').replace(IMG_TAG, (tag) => {
    const src = pickImageSrc(tag)
    return src && withSource(tag, src)
  })
}

/**
 * Returns the tag with this `src` and without event handlers. Unless it has its own `referrerpolicy`, browsers send no
 * referrer, since many sites have hotlink protection.
 */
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

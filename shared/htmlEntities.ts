/** Named HTML entities. A non-breaking space becomes an ordinary one, so that lines can break. */
// prettier-ignore
export const HTML_ENTITY_TABLE: Readonly<Record<string, string>> = {
  amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ',
  middot: '·', bull: '•', hellip: '…', ndash: '–', mdash: '—', lsquo: '‘', rsquo: '’', sbquo: '‚',
  ldquo: '“', rdquo: '”', bdquo: '„', dagger: '†', Dagger: '‡', laquo: '«', raquo: '»', lsaquo: '‹',
  rsaquo: '›',
  larr: '←', uarr: '↑', rarr: '→', darr: '↓', harr: '↔', lArr: '⇐', uArr: '⇑', rArr: '⇒', dArr: '⇓',
  hArr: '⇔', crarr: '↵',
  forall: '∀', part: '∂', exist: '∃', empty: '∅', nabla: '∇', isin: '∈', notin: '∉', ni: '∋', prod: '∏',
  sum: '∑', minus: '−', lowast: '∗', radic: '√', prop: '∝', infin: '∞', ang: '∠', and: '∧', or: '∨',
  cap: '∩', cup: '∪', int: '∫', there4: '∴', sim: '∼', cong: '≅', asymp: '≈', ne: '≠', equiv: '≡',
  le: '≤', ge: '≥', sub: '⊂', sup: '⊃', nsub: '⊄', sube: '⊆', supe: '⊇', oplus: '⊕', otimes: '⊗',
  perp: '⊥', sdot: '⋅',
  frac14: '¼', frac12: '½', frac34: '¾', times: '×', divide: '÷', plusmn: '±', deg: '°', sup1: '¹',
  sup2: '²', sup3: '³', micro: 'µ', para: '¶', sect: '§', cent: '¢', pound: '£', yen: '¥', curren: '¤',
  euro: '€', copy: '©', reg: '®', trade: '™',
  Agrave: 'À', Aacute: 'Á', Acirc: 'Â', Atilde: 'Ã', Auml: 'Ä', Aring: 'Å', AElig: 'Æ', Ccedil: 'Ç',
  Egrave: 'È', Eacute: 'É', Ecirc: 'Ê', Euml: 'Ë', Igrave: 'Ì', Iacute: 'Í', Icirc: 'Î', Iuml: 'Ï',
  ETH: 'Ð', Ntilde: 'Ñ', Ograve: 'Ò', Oacute: 'Ó', Ocirc: 'Ô', Otilde: 'Õ', Ouml: 'Ö', Oslash: 'Ø',
  Ugrave: 'Ù', Uacute: 'Ú', Ucirc: 'Û', Uuml: 'Ü', Yacute: 'Ý', THORN: 'Þ', szlig: 'ß', agrave: 'à',
  aacute: 'á', acirc: 'â', atilde: 'ã', auml: 'ä', aring: 'å', aelig: 'æ', ccedil: 'ç', egrave: 'è',
  eacute: 'é', ecirc: 'ê', euml: 'ë', igrave: 'ì', iacute: 'í', icirc: 'î', iuml: 'ï', eth: 'ð',
  ntilde: 'ñ', ograve: 'ò', oacute: 'ó', ocirc: 'ô', otilde: 'õ', ouml: 'ö', oslash: 'ø', ugrave: 'ù',
  uacute: 'ú', ucirc: 'û', uuml: 'ü', yacute: 'ý', thorn: 'þ', yuml: 'ÿ',
  OElig: 'Œ', oelig: 'œ', Scaron: 'Š', scaron: 'š', Yuml: 'Ÿ', fnof: 'ƒ', circ: 'ˆ', tilde: '˜',
  Alpha: 'Α', Beta: 'Β', Gamma: 'Γ', Delta: 'Δ', Epsilon: 'Ε', Zeta: 'Ζ', Eta: 'Η', Theta: 'Θ',
  Iota: 'Ι', Kappa: 'Κ', Lambda: 'Λ', Mu: 'Μ', Nu: 'Ν', Xi: 'Ξ', Omicron: 'Ο', Pi: 'Π', Rho: 'Ρ',
  Sigma: 'Σ', Tau: 'Τ', Upsilon: 'Υ', Phi: 'Φ', Chi: 'Χ', Psi: 'Ψ', Omega: 'Ω',
  alpha: 'α', beta: 'β', gamma: 'γ', delta: 'δ', epsilon: 'ε', zeta: 'ζ', eta: 'η', theta: 'θ',
  iota: 'ι', kappa: 'κ', lambda: 'λ', mu: 'μ', nu: 'ν', xi: 'ξ', omicron: 'ο', pi: 'π', rho: 'ρ',
  sigmaf: 'ς', sigma: 'σ', tau: 'τ', upsilon: 'υ', phi: 'φ', chi: 'χ', psi: 'ψ', omega: 'ω',
  thetasym: 'ϑ', upsih: 'ϒ', piv: 'ϖ',
  ensp: '\u2002', emsp: '\u2003', thinsp: '\u2009', zwnj: '\u200c', zwj: '\u200d', lrm: '\u200e',
  rlm: '\u200f', permil: '‰', brvbar: '¦', uml: '¨', not: '¬', shy: '\u00ad', macr: '¯', acute: '´',
  cedil: '¸', ordf: 'ª', ordm: 'º', iquest: '¿', iexcl: '¡',
}

/** Decodes HTML entities. The result is plain text: never show it as HTML. */
export function decodeEntities(text: string): string
/**
 * For values that may not be strings, such as `string | null`. Overloads are tried in order, so a
 * plain string takes the one above; here, a literal argument would be typed as if it came back
 * unchanged.
 */
export function decodeEntities<T>(value: T): T
export function decodeEntities(value: unknown): unknown {
  if (typeof value !== 'string') return value

  // Each step reads the output of the one before, but none rereads its own: `&amp;amp;lt;` becomes
  // `&amp;lt;`, then `&lt;`, and stops there. The hexadecimal step has to stay last, because
  // `protectTypedEntities` writes "&" as `&#x26;`, and a later step would decode the entity that
  // this uncovers. Names match in any case but are looked up exactly, and `Object.hasOwn` keeps
  // `&constructor;` from reaching an inherited property.
  return value
    .replaceAll('&amp;', '&') // first, because stored texts are often escaped twice
    .replace(/&([a-z\d]+);/gi, (written, name) =>
      Object.hasOwn(HTML_ENTITY_TABLE, name) ? HTML_ENTITY_TABLE[name] : written,
    )
    .replace(/&#(\d+);/g, decimal)
    .replace(/&#x([\da-fA-F]+);/g, hexadecimal)
}

/** Keeps `decodeEntities` from decoding an entity that the user has typed as text, such as "&lt;". */
export const protectTypedEntities = (html: string): string => html.replace(/&amp;(?=#?\w+;)/g, '&#x26;')

/** Resolves double escapes like `decodeEntities`, for HTML that the browser parses: "&amp;lt;" becomes "&lt;". */
export const resolveDoubleEscapes = (html: string): string =>
  html.replace(/&amp;(#?\w+;)/g, (written, name) =>
    decodeEntities(`&${name}`) === `&${name}` ? written : `&${name}`,
  )

/** Decoded in this order, which matters: `&amp;lt;` becomes "<", but `&amp;nbsp;` becomes `&nbsp;`. */
const BASIC_ENTITIES =
  'zwnj zwj nbsp amp lt gt quot apos #39 lsquo rsquo ldquo rdquo mdash ndash hellip laquo raquo middot bull ' +
  'trade reg copy sect deg plusmn times divide frac12 frac14 frac34 sup1 sup2 sup3 larr rarr uarr darr ' +
  'ensp emsp thinsp shy lrm rlm'

/** Like `decodeEntities`, but knows fewer entities, and keeps non-breaking spaces. */
export function decodeHtmlEntities(text: string): string
export function decodeHtmlEntities<T>(value: T): T
export function decodeHtmlEntities(value: unknown): unknown {
  if (typeof value !== 'string') return value

  // The overrides must follow the spread, or the table's ordinary space would win for nbsp. Each
  // name in `BASIC_ENTITIES` needs a key here: a missing one would put the text "undefined" in
  // place of its entity.
  const characters: Record<string, string> = { ...HTML_ENTITY_TABLE, nbsp: '\u00a0', '#39': "'" }
  // Goes through the whole text once per name, so a later name can decode what an earlier one
  // produced. `&amp;amp;` becomes `&amp;` and stays, as amp has had its turn. Numeric entities
  // come after all names, so `&amp;#62;` still ends as ">".
  return BASIC_ENTITIES.split(' ')
    .reduce((text, name) => text.replaceAll(`&${name};`, characters[name]!), value)
    .replace(/&#(\d+);/g, decimal)
    .replace(/&#x([\da-fA-F]+);/g, hexadecimal)
}

/**
 * Both helpers are constants, so the decoders must not be called before the module has loaded this
 * far. `??` keeps the written form of an invalid number.
 */
const decimal = (written: string, digits: string) => character(parseInt(digits)) ?? written
/**
 * The base is needed because the digits come without their "x": "41" is 65 here, an "A", but would
 * otherwise be read as 41, a ")".
 */
const hexadecimal = (written: string, digits: string) => character(parseInt(digits, 16)) ?? written

/** Undefined for invalid code points; `String.fromCodePoint` would throw above 0x10ffff. */
function character(code: number): string | undefined {
  // Surrogates are halves of UTF-16 pairs. `String.fromCodePoint` accepts them without an error,
  // but a lone one is no valid character.
  const isSurrogate = code >= 0xd800 && code <= 0xdfff
  // 0x10ffff is 1114111, so 9999999 fails, as does a number so long that it parses to Infinity.
  // Zero is refused too, so `&#0;` gives no NUL character.
  return code > 0 && code <= 0x10ffff && !isSurrogate ? String.fromCodePoint(code) : undefined
}

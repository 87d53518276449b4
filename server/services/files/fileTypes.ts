/**
 * Decides what an uploaded file is from its extension and checks that claim against its first
 * bytes. A name is cut down to an extension, whose row in `FILE_TYPES` answers `kindOfFile` and
 * `mimeOf`, while `matchesType` compares that row with what `signatureOf` reads from the head. An
 * extension without a row counts as a plain 'file' in the lookups, but `matchesType` refuses it.
 */
export type FileKind = 'image' | 'video' | 'audio' | 'file'

const MB = 1024 * 1024

/**
 * `receiveUpload` uses a limit twice: as the size at which writing stops, and as the free quota
 * below which it first clears the user's unseen files.
 */
export const SIZE_LIMITS: Record<FileKind, number> = {
  image: 15 * MB,
  video: 200 * MB,
  audio: 10 * MB,
  file: 50 * MB,
}

/** File types that can be told apart by their magic number, the first bytes. */
type Signature = 'image' | 'mp4' | 'audio' | 'pdf' | 'zip' | 'rar' | '7z' | 'ole' | 'text' | 'unknown'

/** Extension → kind, MIME type and expected magic number. */
const FILE_TYPES: Record<string, [kind: FileKind, mime: string, signature: Signature]> = {
  jpg: ['image', 'image/jpeg', 'image'],
  jpeg: ['image', 'image/jpeg', 'image'],
  png: ['image', 'image/png', 'image'],
  gif: ['image', 'image/gif', 'image'],
  webp: ['image', 'image/webp', 'image'],
  heic: ['image', 'image/heic', 'image'],
  mp4: ['video', 'video/mp4', 'mp4'],
  mov: ['video', 'video/quicktime', 'mp4'],
  m4a: ['audio', 'audio/mp4', 'mp4'],
  mp3: ['audio', 'audio/mpeg', 'audio'],
  aac: ['audio', 'audio/aac', 'audio'],
  amr: ['audio', 'audio/amr', 'audio'],
  wav: ['audio', 'audio/wav', 'audio'],
  pdf: ['file', 'application/pdf', 'pdf'],
  doc: ['file', 'application/msword', 'ole'],
  docx: ['file', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document', 'zip'],
  xls: ['file', 'application/vnd.ms-excel', 'ole'],
  xlsx: ['file', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet', 'zip'],
  ppt: ['file', 'application/vnd.ms-powerpoint', 'ole'],
  pptx: ['file', 'application/vnd.openxmlformats-officedocument.presentationml.presentation', 'zip'],
  txt: ['file', 'text/plain; charset=utf-8', 'text'],
  csv: ['file', 'text/csv; charset=utf-8', 'text'],
  rtf: ['file', 'application/rtf', 'text'],
  zip: ['file', 'application/zip', 'zip'],
  rar: ['file', 'application/vnd.rar', 'rar'],
  '7z': ['file', 'application/x-7z-compressed', '7z'],
}

/** Number of bytes that `matchesType` needs. */
export const HEAD_BYTES = 512

/**
 * Stands in when a name has no usable extension. The empty one has no row in `FILE_TYPES`, so a
 * nameless 'file' fails `matchesType`.
 */
const DEFAULT_EXTENSIONS: Record<FileKind, string> = { image: 'jpg', video: 'mp4', audio: 'm4a', file: '' }

/** The kind of an upload by the `type` that the app sends: "avatar", "cover", "post" … are all images. */
export function kindOf(type: string): FileKind {
  const name = type.toLowerCase()
  return name === 'video' || name === 'audio' || name === 'file' ? name : 'image'
}

/**
 * "a.tar.GZ" gives "gz". An ending of more than five characters doesn't match, so "a.jpeg2000" of
 * kind 'image' gives "jpg".
 */
export const extensionOf = (name: string, kind: FileKind): string =>
  /\.([a-z0-9]{1,5})$/.exec(name.toLowerCase())?.[1] ?? DEFAULT_EXTENSIONS[kind]

export const kindOfFile = (name: string): FileKind => FILE_TYPES[extensionOf(name, 'file')]?.[0] ?? 'file'

export const mimeOf = (key: string): string =>
  FILE_TYPES[extensionOf(key, 'file')]?.[1] ?? 'application/octet-stream'

/** Checks an upload by its extension and magic number. */
export function matchesType(kind: FileKind, extension: string, head: Buffer): boolean {
  // Both must match: m4a and mp4 share the signature 'mp4' but differ in kind. Without a row,
  // `allowed` is undefined and equals no kind.
  const [allowed, , signature] = FILE_TYPES[extension] ?? []
  return allowed === kind && signature === signatureOf(head)
}

function signatureOf(head: Buffer): Signature {
  // Latin-1 turns each byte into one character, so string positions are byte offsets and \xff
  // matches the byte 0xff.
  const text = head.toString('latin1')
  const box = text.slice(4, 8)
  if (/^(\xff\xd8\xff|\x89PNG\r\n\x1a\n|GIF8)/.test(text)) return 'image'
  // RIFF is a container for several formats; bytes 8 to 11 name the one inside.
  if (text.startsWith('RIFF')) return text.slice(8, 12) === 'WEBP' ? 'image' : 'audio'
  // HEIC images and MP4 videos both start with an ftyp box. The brand after its name tells them
  // apart.
  if (box === 'ftyp') return /^(hei|hev|mif1|msf1)/.test(text.slice(8)) ? 'image' : 'mp4'
  if (['moov', 'mdat', 'wide', 'free', 'skip'].includes(box)) return 'mp4'
  if (/^(ID3|\xff[\xe0-\xff]|#!AMR)/.test(text)) return 'audio'
  if (text.startsWith('%PDF')) return 'pdf'
  if (text.startsWith('PK')) return 'zip'
  if (text.startsWith('Rar!')) return 'rar'
  if (text.startsWith('7z\xbc\xaf')) return '7z'
  if (text.startsWith('\xd0\xcf\x11\xe0')) return 'ole'
  // Reached when no signature above fits. An empty head has no zero byte and counts as 'text'.
  return text.includes('\0') && !/^(\xff\xfe|\xfe\xff)/.test(text) ? 'unknown' : 'text'
}

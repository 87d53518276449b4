/** The picture of a document by its extension; every other one looks like a text document. */
const ICONS: Record<string, string> = {
  pdf: 'pdf',
  xls: 'xlsx',
  xlsx: 'xlsx',
  csv: 'xlsx',
  ppt: 'pptx',
  pptx: 'pptx',
  txt: 'txt',
}

/** The text after the last "." of a file name, in small letters. */
export const fileExtension = (name: string): string => /\.([^.]*)$/.exec(name)?.[1].toLowerCase() ?? ''

/** Takes a file's name, or the content of a message that carries a file. */
export function chatFileIcon(content: string): string {
  const kind = ICONS[fileExtension(content.split('|')[0])] ?? 'doc'
  return `/static/img/chat-file/icon-file-${kind}.svg`
}

import { serverDate } from '@/utils/serverTime'

/** A document of this phone. */
export interface PickedFile {
  path: string
  name: string
  /** In bytes. */
  size: number
}

/** What a chat carries, in the order in which a refusal names it. */
export const CHAT_FILE_EXTENSIONS = [
  ...['pdf', 'doc', 'docx', 'xls', 'xlsx', 'ppt', 'pptx', 'txt', 'csv', 'rtf', 'zip', 'rar', '7z'],
]

const MB = 1024 * 1024
const MAX_MB = 50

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

/** Why a file can't be sent; "" for one that can. */
export function validateFile(name: string, size: number): string {
  const extension = fileExtension(name)
  if (!extension) return '无法识别文件格式'
  if (!CHAT_FILE_EXTENSIONS.includes(extension))
    return `不支持该格式，仅支持：${CHAT_FILE_EXTENSIONS.join('、')}`
  return size > MAX_MB * MB ? `文件不能超过${MAX_MB}MB` : ''
}

/** The name under which a received file is saved: "report_20260305.pdf". */
export function datedFileName(name: string, date = serverDate()): string {
  const [, base, extension] = /^(.+?)(\.[^.]*)?$/.exec(name.trim() || '文件')!
  return `${base}_${isoDate(date).replaceAll('-', '')}${extension ?? ''}`
}

/** The line below a file's name: "1.5MB · 2026-03-05". */
export const fileFacts = ({ size, modified }: { size: number; modified: number }): string =>
  [fileSize(size), modified && isoDate(new Date(modified))].filter(Boolean).join(' · ')

export function fileSize(bytes: number): string {
  if (bytes <= 0) return '0KB'
  if (bytes < 1024) return `${bytes}B`
  return bytes < MB ? `${(bytes / 1024).toFixed(1)}KB` : `${(bytes / MB).toFixed(1)}MB`
}

/** "2026-03-05", as Swedes write it. */
const isoDate = (date: Date): string => date.toLocaleDateString('sv')

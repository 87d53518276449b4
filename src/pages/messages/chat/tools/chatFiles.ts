import { serverDate } from '@/utils/serverTime'

/** A document on this device. */
export interface PickedFile {
  path: string
  name: string
  /** In bytes. */
  size: number
}

/** Accepted formats, in the order of the error message. */
export const CHAT_FILE_EXTENSIONS = [
  ...['pdf', 'doc', 'docx', 'xls', 'xlsx', 'ppt', 'pptx', 'txt', 'csv', 'rtf', 'zip', 'rar', '7z'],
]

const MB = 1024 * 1024
const MAX_MB = 50

/** Icons by extension; the default is "doc". */
const ICON_BY_EXTENSION: Record<string, string> = {
  pdf: 'pdf',
  xls: 'xlsx',
  xlsx: 'xlsx',
  csv: 'xlsx',
  ppt: 'pptx',
  pptx: 'pptx',
  txt: 'txt',
}

/** In lower case, without the dot. */
export const fileExtension = (name: string): string => /\.([^.]*)$/.exec(name)?.[1].toLowerCase() ?? ''

/** `content`: a file name, or the content of a file message. */
export function chatFileIcon(content: string): string {
  const kind = ICON_BY_EXTENSION[fileExtension(content.split('|')[0])] ?? 'doc'
  return `/static/img/chat-file/icon-file-${kind}.svg`
}

/** Returns why a file can't be sent; "" if it can. */
export function validateFile(name: string, size: number): string {
  const extension = fileExtension(name)
  if (!extension) return '无法识别文件格式'
  if (!CHAT_FILE_EXTENSIONS.includes(extension))
    return `不支持该格式，仅支持：${CHAT_FILE_EXTENSIONS.join('、')}`
  return size > MAX_MB * MB ? `文件不能超过${MAX_MB}MB` : ''
}

/** File name for a download: "report_20260305.pdf". */
export function datedFileName(name: string, date = serverDate()): string {
  const [, base, extension] = /^(.+?)(\.[^.]*)?$/.exec(name.trim() || '文件')!
  return `${base}_${isoDate(date).replaceAll('-', '')}${extension ?? ''}`
}

/** "1.5MB · 2026-03-05" */
export const fileSizeAndDate = ({ size, modified }: { size: number; modified: number }): string =>
  [formatFileSize(size), modified && isoDate(new Date(modified))].filter(Boolean).join(' · ')

export function formatFileSize(bytes: number): string {
  if (bytes <= 0) return '0KB'
  if (bytes < 1024) return `${bytes}B`
  return bytes < MB ? `${(bytes / 1024).toFixed(1)}KB` : `${(bytes / MB).toFixed(1)}MB`
}

/** "2026-03-05": the Swedish format is the ISO one. */
const isoDate = (date: Date): string => date.toLocaleDateString('sv')

/*
 * Gives a message the fixed label of its type or, for types without one such as text and system
 * messages, its content with whitespace collapsed before it is shortened.
 */
import { truncate } from './characters'
import { MESSAGE } from './messages'

const TYPE_LABELS: Record<number, string | undefined> = {
  [MESSAGE.image]: '[图片]',
  [MESSAGE.share]: '[动态卡片]',
  [MESSAGE.voice]: '[语音]',
  [MESSAGE.file]: '[文件]',
  [MESSAGE.invitation]: '[群聊邀请]',
  [MESSAGE.contact]: '[名片]',
  [MESSAGE.video]: '[视频]',
}

const MAX_LENGTH = 100

/** Preview of a message in one line. */
export const messageSummary = (type: number, content: string): string =>
  TYPE_LABELS[type] ?? truncate(content.replace(/\s+/g, ' '), MAX_LENGTH)

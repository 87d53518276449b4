import type { Rect } from '@/platform/view'
import { parseMoment } from '#shared/date'
import { MESSAGE } from '#shared/messages'
import { messageSummary } from '#shared/messageSummary'
import { type ChatQuote, isOnServer, type ListedMessage } from '../listedMessage'
import { serverNow } from '@/utils/serverTime'

const RECALL_WINDOW_MS = 90_000

export type MessageAction = 'copy' | 'forward' | 'quote' | 'recall' | 'delete'

/** A message under a resting finger. */
export interface PressedMessage {
  message: ListedMessage
  /** Where it stands on the page. */
  bubble: Rect
  /** Where it stood when its menu opened. */
  bubbleAtFirst: Rect
}

/** What can be done with a message now, in the order of the menu. */
export function actionsFor(message: ListedMessage): MessageAction[] {
  if (message.isRecall) return ['delete']

  const actions: (MessageAction | false)[] = [
    message.messageType === MESSAGE.text && message.content !== '' && 'copy',
    isOnServer(message) && 'forward',
    isOnServer(message) && 'quote',
    canRecallMessage(message) && 'recall',
    'delete',
  ]
  return actions.filter((action) => action !== false)
}

/** Everybody may take back what he has said a moment ago. */
export function canRecallMessage(message: ListedMessage): boolean {
  const sentAt = parseMoment(message.addtime).getTime()
  return message.isMe && !message.isRecall && isOnServer(message) && serverNow() - sentAt <= RECALL_WINDOW_MS
}

export function quoteOf(message: ListedMessage, senderName: string): ChatQuote {
  return {
    message,
    messageId: Number(message.messageId),
    sender: message.isMe ? '我' : senderName,
    summary: messageSummary(message.messageType, message.content),
  }
}

const ACTION_WIDTH_PX = 48
const PADDING_PX = 24
const MENU_HEIGHT_PX = 92
const SCREEN_MARGIN_PX = 8
/** Between the menu and its message; half of it belongs to the arrow. */
const GAP_PX = 12
/** The bar of the page stays free. */
const MIN_TOP_PX = 72
const MIN_ARROW_OFFSET_PX = 21

export interface MenuPlace {
  left: number
  top: number
  width: number
  isBelow: boolean
  arrowLeft: number
}

/**
 * Puts a menu of `count` actions below its message, or above where there is no room below. One that `wasAbove` stays
 * there while it has room.
 */
export function placeMenu(
  bubble: Rect,
  isOwn: boolean,
  count: number,
  page: { width: number; height: number },
  wasAbove = false,
): MenuPlace {
  const width = Math.min(page.width - 2 * SCREEN_MARGIN_PX, PADDING_PX + ACTION_WIDTH_PX * count)
  const left = clamp(
    isOwn ? bubble.right - width : bubble.left,
    SCREEN_MARGIN_PX,
    page.width - width - SCREEN_MARGIN_PX,
  )
  const maxTop = page.height - MENU_HEIGHT_PX - SCREEN_MARGIN_PX
  const [below, above] = [bubble.bottom + GAP_PX, bubble.top - GAP_PX - MENU_HEIGHT_PX]
  const isBelow = above < MIN_TOP_PX || (below <= maxTop && !wasAbove)
  return {
    left,
    top: isBelow ? Math.max(MIN_TOP_PX, Math.min(below, maxTop)) : above,
    width,
    isBelow,
    arrowLeft: clamp(
      (bubble.left + bubble.right) / 2 - left,
      MIN_ARROW_OFFSET_PX,
      width - MIN_ARROW_OFFSET_PX,
    ),
  }
}

const clamp = (value: number, min: number, max: number): number => Math.max(min, Math.min(value, max))

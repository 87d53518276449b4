import type { Rect } from '@/platform/view'
import { parseMoment } from '#shared/date'
import { MESSAGE } from '#shared/messages'
import { messageSummary } from '#shared/messageSummary'
import { type ChatQuote, isOnServer, type ListedMessage } from '../listedMessage'
import { serverNow } from '@/utils/serverTime'

const RECALL_WINDOW_MS = 90_000

export type MessageAction = 'copy' | 'forward' | 'quote' | 'recall' | 'delete'

/** The message whose menu is open. */
export interface PressedMessage {
  message: ListedMessage
  /** Current position of the message's bubble. */
  bubble: Rect
  /** The bubble's position when the menu opened. */
  bubbleAtFirst: Rect
}

/** The actions that are possible now, in menu order. */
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
/** Distance between the menu and its message, with room for the arrow. */
const GAP_PX = 12
/** Keeps the page's title bar visible. */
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
 * Places a menu with `count` actions below its message, or above if there is no room. A menu that `wasAbove`
 * stays there while it fits.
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

import type { ChatSession } from '@/api/chat'
import type { Id } from '@/api/records'
import { parseMoment } from '#shared/date'
import { DAY_MS } from '#shared/durations'
import { reactiveNow } from '@/utils/reactiveNow'

/** Kinds of notices that have a row. "interact": follows, likes, favourites, comments and mentions. */
export type NoticeKind = 'interact' | 'system' | 'activity'

/** The newest notice of a kind. */
export interface NoticePreview {
  msg: string
  time: string
  ts: number
}

/** A conversation with normalised fields. */
export interface SessionRecord extends Omit<ChatSession, 'isTop' | 'isMute' | 'topTime'> {
  isTop: boolean
  isMute: boolean
  topTime: number
}

/** A kind of notice, as a row among the conversations. */
export interface NoticeSessionRow {
  sessionId: string
  __notice: NoticeKind
  name: string
  msg: string
  time: string
  timestamp: number
  unreadCount: number
  isMute: false
  isTop: false
  noticeIcon: string
}

export type CentreRow = SessionRecord | NoticeSessionRow

export const isNoticeRow = (row: CentreRow): row is NoticeSessionRow => '__notice' in row

const NO_NOTICE = '没有新通知'

const NOTICES = {
  interact: { name: '互动消息', noticeIcon: '/static/img/ico_msg_interact.png' },
  system: { name: '系统消息', noticeIcon: '/static/img/ico_msg_system.png' },
  activity: { name: '活动消息', noticeIcon: '/static/img/ico_msg_activity.png' },
}

/** A row has no text until its preview is loaded. */
export function noticeRow(
  kind: NoticeKind,
  preview: NoticePreview | null,
  unreadCount: number,
): NoticeSessionRow {
  return {
    ...NOTICES[kind],
    sessionId: `notice-${kind}`,
    __notice: kind,
    msg: preview ? preview.msg || NO_NOTICE : '',
    time: preview?.time ?? '',
    timestamp: preview?.ts ?? 0,
    unreadCount,
    isMute: false,
    isTop: false,
  }
}

/** A time from the server, in ms; 0 if it is invalid. */
export const parseTime = (value: unknown): number => parseMoment(value).getTime() || 0

export function toSessionRecord(session: ChatSession): SessionRecord {
  return {
    ...session,
    unreadCount: session.unreadCount || 0,
    isMute: Boolean(session.isMute),
    isTop: Number(session.isTop) === 1,
    topTime: parseTime(session.topTime),
  }
}

/**
 * Pinned conversations first, the last one pinned on top; then the others and the notices, newest first.
 * `topTimes`: when this device pinned each conversation, for servers that don't return the time.
 */
export function orderRows(
  sessions: SessionRecord[],
  notices: NoticeSessionRow[],
  topTimes: Record<Id, number>,
): CentreRow[] {
  const topTime = (session: SessionRecord): number => session.topTime || topTimes[session.sessionId] || 0
  const pinned = sessions.filter((session) => session.isTop).sort((a, b) => topTime(b) - topTime(a))
  const rest = [...sessions.filter((session) => !session.isTop), ...notices]
  return [...pinned, ...rest.sort((a, b) => (Number(b.timestamp) || 0) - (Number(a.timestamp) || 0))]
}

const twoDigits = (value: number): string => String(value).padStart(2, '0')

/** "09:05" for today, "昨天" for yesterday, otherwise "03-07". An invalid time is cut to 10 characters. */
export function formatSessionTime(value: unknown, now = new Date(reactiveNow())): string {
  const time = parseTime(value)
  if (!time) return String(value ?? '').slice(0, 10)

  const date = new Date(time)
  if (date.toDateString() === now.toDateString())
    return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`

  const noon = new Date(now.getFullYear(), now.getMonth(), now.getDate(), 12) // safe when the clocks change
  if (date.toDateString() === new Date(noon.getTime() - DAY_MS).toDateString()) return '昨天'
  return `${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`
}

/**
 * Text for a row's time, by the phone's clock. The server's text (`time`) follows the date in China, and may be
 * outdated in the cache.
 */
export const formatRowTime = ({ timestamp, time }: CentreRow, now?: Date): string =>
  timestamp ? formatSessionTime(timestamp, now) : time

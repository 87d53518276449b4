import type { ChatSession } from '@/api/chat'
import type { Id } from '@/api/records'
import { parseMoment } from '#shared/date'
import { DAY_MS } from '#shared/durations'
import { reactiveNow } from '@/utils/reactiveNow'

/** Where the newest one is shown by itself; "interact" are follows, likes, collects, comments and mentions. */
export type NoticeKind = 'interact' | 'system' | 'activity'

/** The newest notice of a kind. */
export interface NoticePreview {
  msg: string
  time: string
  ts: number
}

/** A conversation with what the list relies on in one form. */
export interface SessionRecord extends Omit<ChatSession, 'isTop' | 'isMute' | 'topTime'> {
  isTop: boolean
  isMute: boolean
  topTime: number
}

/** Notices of a kind, as a row among the conversations. */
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

/** Before the server has answered there is no preview, and nothing to say. */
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

/** A time of the server in milliseconds; 0 when there is none. */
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
 * The pinned conversations, the last one pinned first; then the others among the notices, the newest first.
 * `topTimes` holds when this device has pinned one, for a server that does not say.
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

/** "09:05" today, "昨天", then "03-07". What is no time is shown as far as a date would go. */
export function formatSessionTime(value: unknown, now = new Date(reactiveNow())): string {
  const time = parseTime(value)
  if (!time) return String(value ?? '').slice(0, 10)

  const date = new Date(time)
  if (date.toDateString() === now.toDateString())
    return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`

  const noon = new Date(now.getFullYear(), now.getMonth(), now.getDate(), 12) // no day is 12 hours short
  if (date.toDateString() === new Date(noon.getTime() - DAY_MS).toDateString()) return '昨天'
  return `${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`
}

/**
 * When something last happened in a row, by the clock of this phone. The server's own words are about China's day, and
 * about the day on which they were kept.
 */
export const sessionTime = ({ timestamp, time }: CentreRow, now?: Date): string =>
  timestamp ? formatSessionTime(timestamp, now) : time

/*
 * Builds the user's chat list. One query selects a page of chats with peer, member count and last
 * visible message id; sessionItem then turns each row into a reply item, reading that message for
 * the preview and the time. The time formatter is created before the rows are mapped and shared by
 * all of them.
 */
import { MESSAGE } from '#shared/messages'
import { messageSummary } from '#shared/messageSummary'
import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { fitReplySize } from '../../http/paging'
import { dayStart, timeText } from '../../time'
import { groupPicture } from './groupPicture'
import { seesOnline } from './peers'
import { RESTING_CHAT, MESSAGE_VISIBLE } from './visibility'

/**
 * The query asks for one more, so 301 rows mean that there are further chats.
 */
const MAX_SESSIONS = 300

interface SessionRow {
  id: number
  kind: 'user' | 'group'
  /**
   * The peer's nickname in a private chat, otherwise the name of the chat.
   */
  name: string | null
  avatar: string | null
  peer_id: number | null
  seen_at: number | null
  members: number
  mute: number
  /**
   * Null if not pinned. The order only tests for null: pinned chats are sorted among themselves by
   * their latest message, not by this time.
   */
  top_at: number | null
  /**
   * Stored with the membership and raised by sendMessage, not counted here.
   */
  unread: number
  /** When the user joined, or when the last message they cleared was sent. */
  since: number
  /** The last message that the user can see. */
  message_id: number | null
}

interface LastMessage {
  type: number
  content: string
  user_id: number
  nickname: string
  created_at: number
  recalled_at: number | null
}

/** The user's chats, pinned ones first, then the latest, without hidden, resting and empty private ones. */
export function listSessions(context: Context, me: number, offset = 0) {
  const { db } = context
  const shortTime = shortTimeFormatter(context)
  // The inner query sorts and limits the chats before the costlier lookups run for each of them.
  // Its result has to be named "m", because MESSAGE_VISIBLE refers to that alias. Groups without
  // messages stay in the list; their last_id is null, which SQLite sorts last in descending order.
  const sessions = db
    .all<SessionRow>(
      `SELECT c.id, c.kind, m.mute, m.top_at, m.unread, p.user_id AS peer_id, u.seen_at,
         coalesce(u.nickname, c.name) AS name, iif(c.kind = 'user', u.avatar, c.avatar) AS avatar,
         iif(c.kind = 'user', 2, (SELECT count(*) FROM members WHERE chat_id = c.id AND left_at IS NULL)) AS members,
         max(m.joined_at, coalesce((SELECT created_at FROM messages WHERE id = m.clear_id), 0)) AS since,
         (SELECT x.id FROM messages x WHERE x.chat_id = c.id AND ${MESSAGE_VISIBLE} ORDER BY x.id DESC LIMIT 1) AS message_id
       FROM (SELECT m.*, (SELECT max(id) FROM messages WHERE chat_id = m.chat_id) AS last_id
             FROM members m JOIN chats c ON c.id = m.chat_id
             WHERE m.user_id = :me AND m.left_at IS NULL AND m.hidden = 0 AND c.closed_at IS NULL
               AND (c.kind = 'group' OR last_id) AND NOT ${RESTING_CHAT}
             ORDER BY m.top_at IS NULL, last_id DESC LIMIT ${MAX_SESSIONS} + 1 OFFSET :offset) m
       JOIN chats c ON c.id = m.chat_id
       LEFT JOIN members p ON c.kind = 'user' AND p.chat_id = c.id AND p.user_id <> :me
       LEFT JOIN users u ON u.id = p.user_id
       ORDER BY m.top_at IS NULL, m.last_id DESC`,
      { me, offset },
    )
    .map((session) => sessionItem(context, me, session, shortTime))
  const list = fitReplySize(sessions.slice(0, MAX_SESSIONS))
  // `total` is the length of this reply, not the number of all chats. Comparing with the fetched
  // rows sets `hasMore` both for the 301st row and for items that fitReplySize leaves out.
  return { list, total: list.length, hasMore: list.length < sessions.length }
}

function sessionItem(
  context: Context,
  me: number,
  session: SessionRow,
  shortTime: ReturnType<typeof shortTimeFormatter>,
) {
  const last = lastMessage(context, session.message_id)
  // A chat without a visible message still needs a time, so it shows when the user joined or the
  // time of the last cleared message.
  const at = last?.created_at ?? session.since
  const peer = { id: session.peer_id ?? 0, seen_at: session.seen_at }
  return {
    sessionId: session.id,
    type: session.kind,
    name: session.name ?? '',
    avatar: session.kind === 'group' ? groupPicture(context, session) : mediaUrl(session.avatar),
    userId: session.peer_id ?? 0,
    lastMessageId: session.message_id ?? 0,
    msg: last ? preview(last, me, session.kind) : '',
    time: shortTime(at),
    timestamp: at,
    unreadCount: session.unread,
    isMute: session.mute,
    isTop: Number(session.top_at !== null),
    topTime: timeText(session.top_at),
    onlineStatus: Number(seesOnline(context, me, session.id, peer)),
    memberCount: session.members,
  }
}

const lastMessage = ({ db }: Context, id: number | null): LastMessage | undefined =>
  id === null
    ? undefined
    : db.get<LastMessage>(
        `SELECT x.type, x.content, x.user_id, u.nickname, x.created_at, x.recalled_at
         FROM messages x JOIN users u ON u.id = x.user_id WHERE x.id = ?`,
        id,
      )

/**
 * Recalled messages are handled first, so their content never gets into the list. The sender's
 * name is only put before other people's messages in groups; system lines go without it.
 */
function preview(last: LastMessage, me: number, kind: SessionRow['kind']): string {
  const isOwn = last.user_id === me
  if (last.recalled_at) return `${isOwn ? '你' : last.nickname}撤回了一条消息`
  const isSystemLine = last.type === MESSAGE.system
  return (
    (kind === 'group' && !isOwn && !isSystemLine ? `${last.nickname}：` : '') +
    messageSummary(last.type, last.content)
  )
}

/** Formats times as "09:05", "昨天" or "03-07". Created once per list, since finding midnight is slow. */
function shortTimeFormatter({ now }: Context): (at: number) => string {
  const today = dayStart(now())
  // The moment before today's midnight lies in yesterday, so its day start is found without
  // assuming a day of 24 hours.
  const yesterday = dayStart(today - 1)
  return (at) => {
    // Cuts the clock time out of the full text, and the next return cuts out month and day, so
    // older dates appear without their year.
    if (at >= today) return timeText(at).slice(11, 16)
    return at >= yesterday ? '昨天' : timeText(at).slice(5, 10)
  }
}

/*
 * Searches messages and groups by words. Both message searches build one full-text query with
 * phraseFor, let findMessages fetch a page of rows and turn each row into a reply item with an
 * excerpt. The search in one chat also counts its matches; the other searches fetch one row more
 * than the page holds, which tells whether another page follows. The count and the list share the
 * FOUND clause, so both follow the same visibility rule.
 */
import type { Context } from '../../context'
import { bigramPhrase } from '../../db/bigrams'
import { truncate } from '#shared/characters'
import { foldName, foldText, wordsIn } from '#shared/searchText'
import { fitReplySize, pageWithMore, pageWithTotal, type Paging } from '../../http/paging'
import { timeText } from '../../time'
import { ownChat } from './chats'
import { groupPicture } from './groupPicture'
import { MESSAGE_VISIBLE } from './visibility'

const MAX_EXCERPT_CHARS = 200
const MAX_CHARS_BEFORE_MATCH = 20

interface FoundRow {
  id: number
  chat_id: number
  kind: 'user' | 'group'
  name: string | null
  sender: string
  content: string
  created_at: number
  /**
   * Null in groups, where the LEFT JOIN on members finds no peer; the name is then null too.
   */
  peer_id: number | null
  peer_name: string | null
}

/** Full-text search in one chat, newest messages first. `total` counts all of them. */
export function searchChat(context: Context, me: number, chatId: number, keyword: string, paging: Paging) {
  ownChat(context, me, chatId)
  const phrase = phraseFor([chatId], keyword)
  // Without a phrase nothing can match, so neither the count nor findMessages runs a query.
  const total = phrase ? context.db.value(`SELECT count(*) ${FOUND}`, { me, phrase })! : 0
  const found = findMessages(context, me, phrase, paging.size, paging.offset)
  const list = fitReplySize(found.map((row) => foundItem(row, keyword)))
  return { ...pageWithTotal(list, total, paging), total }
}

/** Full-text search in all chats of the user, newest messages first. */
export function searchChats(context: Context, me: number, keyword: string, paging: Paging) {
  // FOUND tests neither left_at nor closed_at, so chats that the user has left and closed ones are
  // kept out here: their ids never get into the phrase.
  const chatIds = context.db.column(
    `SELECT c.id FROM members m JOIN chats c ON c.id = m.chat_id
     WHERE m.user_id = ? AND m.left_at IS NULL AND c.closed_at IS NULL`,
    me,
  )
  const rows = findMessages(context, me, phraseFor(chatIds, keyword), paging.size + 1, paging.offset)
  return pageWithMore(
    rows.map((row) => ({
      ...foundItem(row, keyword),
      sessionId: row.chat_id,
      sessionType: row.kind,
      sessionName: row.name ?? '',
      peerUserId: row.peer_id ?? 0,
      peerName: row.peer_name ?? '',
    })),
    paging,
  )
}

/** FTS5 query for messages with every word of `keyword`, or undefined if there can't be any. */
function phraseFor(chatIds: number[], keyword: string): string | undefined {
  const words = wordsIn(keyword)
  if (!words.length) return undefined
  // The chat id is part of each word's phrase, so the index itself narrows the search to these
  // chats. Two words in chats 3 and 5 give the shape (A3 AND B3) OR (A5 AND B5).
  const inChat = (id: number) => `(${words.map((word) => bigramPhrase(word, `${id}:`)).join(' AND ')})`
  return chatIds.map(inChat).join(' OR ') || undefined
}

/** Messages "x" that match, and that the member "m" can see. */
const FOUND = `FROM message_words w CROSS JOIN messages x ON x.id = w.rowid
  JOIN members m ON m.chat_id = x.chat_id AND m.user_id = :me
  WHERE message_words MATCH :phrase AND ${MESSAGE_VISIBLE}`

/**
 * The inner query picks the page first, so names and peers are joined to at most `size` rows. The
 * outer ORDER BY is needed because a join needn't keep the order of its subquery.
 */
const findMessages = (
  { db }: Context,
  me: number,
  phrase: string | undefined,
  size: number,
  offset: number,
): FoundRow[] =>
  phrase
    ? db.all<FoundRow>(
        `SELECT x.id, x.chat_id, c.kind, c.name, s.nickname AS sender, x.content, x.created_at,
           p.user_id AS peer_id, u.nickname AS peer_name
         FROM (SELECT x.* ${FOUND} ORDER BY w.rowid DESC LIMIT :size OFFSET :offset) x
         JOIN chats c ON c.id = x.chat_id
         JOIN users s ON s.id = x.user_id
         LEFT JOIN members p ON c.kind = 'user' AND p.chat_id = c.id AND p.user_id <> :me
         LEFT JOIN users u ON u.id = p.user_id
         ORDER BY x.id DESC`,
        { me, phrase, size, offset },
      )
    : []

const foundItem = ({ id, sender, content, created_at }: FoundRow, keyword: string) => ({
  messageId: id,
  senderName: sender,
  sendTime: timeText(created_at).slice(0, 16),
  content: excerptAround(keyword, content),
})

function excerptAround(keyword: string, content: string): string {
  if (content.length <= MAX_EXCERPT_CHARS) return content
  const [places, words] = [foldText(content), wordsIn(foldText(keyword))]
  // A missing word gives -1, which would win as the minimum if it weren't filtered out. If no word
  // is found, Math.min() returns Infinity and the excerpt starts at 0.
  const firstMatch = Math.min(...words.map((word) => places.indexOf(word)).filter((place) => place >= 0))
  // A first match at 150 gives start 130; one at 12 gives 0, and then no ellipsis goes in front.
  const start = Number.isFinite(firstMatch) ? Math.max(0, firstMatch - MAX_CHARS_BEFORE_MATCH) : 0
  // The cut can split a surrogate pair. Its remaining low half is dropped, or the excerpt would
  // begin with a broken character.
  const part = truncate(content.slice(start).replace(/^[\udc00-\udfff]/, ''), MAX_EXCERPT_CHARS)
  return `${start ? '…' : ''}${part}${start + part.length < content.length ? '…' : ''}`
}

/** Finds public groups, except those of suspended users, and private ones of which the user is a member. */
export function searchGroups(context: Context, me: number, word: string, paging: Paging) {
  if (!word) return pageWithMore([], paging)
  // Either branch of the UNION may supply the whole page, so each must reach its end: offset 20
  // and size 10 need 31 rows, including the extra one.
  const end = paging.offset + paging.size + 1
  // UNION also removes duplicates, since a group can be found both by the index and among the
  // user's own groups.
  const rows = context.db.all<{ id: number; name: string; avatar: string | null; members: number }>(
    `SELECT c.id, c.name, c.avatar,
       (SELECT count(*) FROM members WHERE chat_id = c.id AND left_at IS NULL) AS members
     FROM (
       SELECT * FROM (
         SELECT rowid AS id FROM group_names WHERE group_names MATCH :phrase ORDER BY rowid DESC LIMIT :end)
       UNION
       SELECT * FROM (
         SELECT o.id FROM members m JOIN chats o ON o.id = m.chat_id
         WHERE m.user_id = :me AND m.left_at IS NULL AND o.kind = 'group' AND o.closed_at IS NULL
           AND instr(folded_name(o.name), folded_name(:word)) ORDER BY o.id DESC LIMIT :end)
     ) found JOIN chats c ON c.id = found.id
     WHERE NOT EXISTS(SELECT 1 FROM users WHERE id = c.owner_id AND suspended IS NOT NULL)
       OR EXISTS(SELECT 1 FROM members WHERE chat_id = c.id AND user_id = :me AND left_at IS NULL)
     ORDER BY c.id DESC LIMIT :size OFFSET :offset`,
    { me, word, phrase: bigramPhrase(foldName(word)), end, size: paging.size + 1, offset: paging.offset },
  )
  return pageWithMore(
    rows.map((group) => ({
      sessionId: group.id,
      name: group.name,
      avatar: groupPicture(context, group),
      memberCount: group.members,
    })),
    paging,
  )
}

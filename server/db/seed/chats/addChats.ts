/*
 * Seeds the chats of the main account (`AUTHOR_IDS.planner`): some groups and three private chats.
 * Groups come first because an invitation in the friend's chat carries the id of the first one.
 * `addMessages` dates and inserts the lines of a chat, then moves `read_id` of its members to the
 * last message. Changes that depend on stored messages, such as the quote and the unread count,
 * therefore come after it. The shared contact, post and exhibition must already be in the
 * database.
 */
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations'
import { GROUP_ROLE, MESSAGE } from '#shared/messages'
import type { Context } from '../../../context'
import { openPrivateChat } from '../../../services/chats/chats'
import { booth } from '../pictures'
import { VIDEO_FILES, VOICE } from '../videoFiles'
import { addFile } from '../insert'
import { AUTHOR_IDS } from '../authors'
import {
  FAN_CHAT,
  FRIEND_CHAT,
  FRIEND_CHAT_END,
  type GroupChat,
  GROUPS,
  type Line,
  MERCHANT_CHAT,
} from './chats'
import { FIRST_IDS } from '../publish'

const STAND = booth('furniture')

const CHECKLIST = `布展清单
1. 展位确认函（两份）
2. B1 级检测报告
3. 电箱申请单
4. 胶带，越多越好
5. 豆浆，三分糖
`

interface Message {
  /**
   * User id of the sender.
   */
  from: number
  /**
   * For cards and files this holds fields joined by `|`, such as a file name and its size.
   */
  text: string
  type?: number
  media?: string
  /** Additional columns of `messages`. */
  row?: object
}

/** Adds the main account's conversations. */
export function addChats(context: Context): void {
  const me = AUTHOR_IDS.planner
  // The newest message is 2 hours old in the first group, 7 in the second, 12 in the third.
  const groups = GROUPS.map((group, i) => addGroup(context, group, 2 + i * 5))

  const fanChat = openPrivateChat(context, me, AUTHOR_IDS.homeware)
  addMessages(context, fanChat, messagesOf(FAN_CHAT, AUTHOR_IDS.homeware), 30)
  const merchantChat = openPrivateChat(context, me, AUTHOR_IDS.travel)
  addMessages(context, merchantChat, messagesOf(MERCHANT_CHAT, AUTHOR_IDS.travel), 5)

  const friend = AUTHOR_IDS.designer
  const chat = openPrivateChat(context, me, friend)
  const checklist = addFile(context, friend, '布展清单.txt', Buffer.from(CHECKLIST))
  addMessages(
    context,
    chat,
    [
      ...messagesOf(FRIEND_CHAT, friend),
      { from: friend, text: '', type: MESSAGE.image, media: STAND.key },
      {
        from: friend,
        text: `布展清单.txt|${Buffer.byteLength(CHECKLIST)}`,
        type: MESSAGE.file,
        media: checklist,
      },
      {
        from: me,
        text: `栖居 · 家具与生活方式展|${FIRST_IDS.exhibition}|exhibition`,
        type: MESSAGE.share,
        media: coverOf(context, FIRST_IDS.exhibition),
      },
      { from: friend, text: `|${AUTHOR_IDS.venue}`, type: MESSAGE.contact },
      postCard(context, me, FIRST_IDS.post),
      {
        from: me,
        text: `${GROUPS[0].name}|${groups[0]}`,
        type: MESSAGE.invitation,
        row: { ref_id: groups[0] },
      },
      { from: friend, text: '发错了发错了', row: { recalled_at: context.now() - HOUR_MS } },
      { from: friend, text: '', type: MESSAGE.video, media: VIDEO_FILES.hall.key },
      { from: friend, text: '|5|', type: MESSAGE.voice, media: VOICE },
      ...messagesOf(FRIEND_CHAT_END, friend),
    ],
    0.2,
  )
  // Looks up messages by their text, so it must follow `addMessages`.
  addQuote(context, chat)
  // Must follow `addMessages`, which sets `read_id` to the newest message. Going back by 2 fits
  // `unread = 2` because the messages of this chat were inserted in one run, with consecutive ids.
  context.db.run(
    `UPDATE members SET unread = 2, read_id = (SELECT max(id) - 2 FROM messages WHERE chat_id = ?)
     WHERE chat_id = ? AND user_id = ?`,
    chat,
    chat,
    me,
  )
  context.db.run('UPDATE members SET top_at = ? WHERE chat_id = ? AND user_id = ?', context.now(), chat, me)
}

/**
 * `imgs` is a list joined by `;`, and its first entry is the cover. The content must exist, or
 * `split` throws.
 */
const coverOf = ({ db }: Context, contentId: number): string =>
  db.value<string>('SELECT imgs FROM content WHERE id = ?', contentId)!.split(';')[0]

function postCard(context: Context, from: number, id: number): Message {
  const post = 'SELECT title, user_id AS authorId FROM content WHERE id = ?'
  const { title, authorId } = context.db.get<{ title: string; authorId: number }>(post, id)!
  const meta = JSON.stringify({ type: 'txt', desc: '', authorId })
  return {
    from,
    text: `${title}|/pages/info/info?id=${id}|${meta}`,
    type: MESSAGE.share,
    media: coverOf(context, id),
  }
}

/**
 * Any sender other than 'me' becomes `other`, which is enough for a chat of two. `type` stays
 * unset, so `addMessages` stores plain text.
 */
const messagesOf = (lines: readonly Line[], other: number): Message[] =>
  lines.map(([from, text]) => ({ from: from === 'me' ? AUTHOR_IDS.planner : other, text }))

/** Adds messages, the newest from `hoursAgo`, and marks them as read by all members. */
function addMessages(
  { db, now }: Context,
  chatId: number,
  messages: readonly Message[],
  hoursAgo: number,
): void {
  messages.forEach(({ from, text, type = MESSAGE.text, media = null, row }, i) => {
    // Number of messages that follow this one. With `hoursAgo` 5, the last message is 5 h old, the
    // one with `left` 11 is 5 h 22 min old, and the one with `left` 12 is 24 h 24 min old.
    const left = messages.length - 1 - i
    // A pause after every twelve messages spreads the chat over several days.
    const at = now() - hoursAgo * HOUR_MS - left * 2 * MINUTE_MS - Math.floor(left / 12) * 19 * HOUR_MS
    // `row` is spread last, so it can add columns such as `recalled_at` or replace those above.
    db.insert('messages', {
      chat_id: chatId,
      user_id: from,
      type,
      content: text,
      media,
      created_at: at,
      ...row,
    })
  })
  // Reaches only members that exist by now, so they must be inserted before the messages.
  db.run(
    'UPDATE members SET read_id = (SELECT max(id) FROM messages WHERE chat_id = ?) WHERE chat_id = ?',
    chatId,
    chatId,
  )
}

function addQuote({ db }: Context, chatId: number): void {
  const idOfText = (text: string) =>
    db.value('SELECT id FROM messages WHERE chat_id = ? AND content = ?', chatId, text)!
  db.run(
    'UPDATE messages SET quote_id = ? WHERE id = ?',
    idOfText('业主说想要“有呼吸感”'),
    idOfText('这个好！真的会呼吸'),
  )
}

function addGroup(context: Context, group: GroupChat, hoursAgo: number): number {
  const { db, now } = context
  // Order in `members` decides the roles: the first is the owner, the second the admin, the others
  // plain members.
  const [owner, ...others] = group.members
  const created_at = now() - 40 * DAY_MS
  const chatId = db.insert('chats', {
    kind: 'group',
    name: group.name,
    intro: group.intro,
    notice: group.notice,
    owner_id: owner,
    open: 1,
    need_follow: group.needFollow,
    created_at,
  })
  for (const user_id of group.members) {
    const role =
      user_id === owner ? GROUP_ROLE.owner : user_id === others[0] ? GROUP_ROLE.admin : GROUP_ROLE.member
    db.insert('members', { chat_id: chatId, user_id, role, joined_at: created_at })
  }
  const welcome = { from: owner, text: '欢迎大家，进群先改备注', type: MESSAGE.system }
  // The welcome is put first and so becomes the oldest message. Group lines already carry user
  // ids, so they don't go through `messagesOf`.
  addMessages(context, chatId, [welcome, ...group.lines.map(([from, text]) => ({ from, text }))], hoursAgo)
  return chatId
}

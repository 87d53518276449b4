/*
 * Ties each notice list to its request, its notice types and its texts, and unwraps the replies.
 * `satisfies` checks the entries but keeps their keys, so `NoticeListName` is a union of exactly
 * these names.
 */
import { messageApi, type NoticeItem } from '@/api/message'
import { NOTICE } from '#shared/messages'

/** Request and texts of a notice list. */
export interface NoticeListSettings {
  /**
   * The entries hold API methods detached from `messageApi`, so these must not rely on `this`
   * being that object.
   */
  load(page: number, pageSize: number): Promise<{ data: NoticeItem[] | null }>
  /** Page title. */
  title: string
  /** Notice types, joined by ",". */
  types: string
  name: string
  settingName: string
}

const interactions = { title: '互动消息', settingName: '互动通知设置' }

export const NOTICE_LISTS = {
  new: {
    ...interactions,
    load: messageApi.getFollowMessages,
    types: String(NOTICE.follow),
    name: '新增关注',
  },
  zan: {
    ...interactions,
    load: messageApi.getZanMessages,
    types: [NOTICE.collect, NOTICE.like].join(),
    name: '赞和收藏',
  },
  pinglun: {
    ...interactions,
    load: messageApi.getCommentMessages,
    types: [NOTICE.comment, NOTICE.at].join(),
    name: '评论和@',
  },
  system: {
    load: messageApi.getSystemMessages,
    title: '系统消息',
    types: String(NOTICE.system),
    name: '系统消息',
    settingName: '消息通知设置',
  },
  activity: {
    load: messageApi.getActivityMessages,
    title: '活动消息',
    types: String(NOTICE.activity),
    name: '活动消息',
    settingName: '活动通知设置',
  },
} satisfies Record<string, NoticeListSettings>

export type NoticeListName = keyof typeof NOTICE_LISTS

/** The list of notices in a reply. Some servers wrap it in an object. */
export function noticesOf({ data }: { data: unknown }): NoticeItem[] {
  // Null data becomes an empty object and ends as an empty list. A plain array has neither `list`
  // nor `rows`, so it passes through the last check.
  const { list, rows } = (data ?? {}) as { list?: NoticeItem[]; rows?: NoticeItem[] }
  return list ?? rows ?? (Array.isArray(data) ? data : [])
}

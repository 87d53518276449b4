import { type ApiResponse, http, type RequestOptions } from '@/utils/request'
import { sendWithClientId } from '@/utils/request/idempotency'
import { type ChatMessageType, MESSAGE } from '#shared/messages'
import type { CARD_STATE } from '#shared/states'
import type { Id, Page } from './records'
import { countUnreadChatMessages } from './unread'

export interface ChatSession {
  sessionId: number
  type: 'user' | 'group'
  name: string
  avatar: string
  /** The other user of a private chat. */
  userId: number
  /** The last message that the user can see; 0 if there is none. */
  lastMessageId: number
  /** Preview and time of the last message. */
  msg: string
  time: string
  timestamp: number
  unreadCount: number
  isMute: number
  isTop: number
  topTime: number | string
  onlineStatus: number
  memberCount: number
}

export interface ChatMessage {
  /** A string until the server has stored the message. */
  messageId: Id
  sessionId: number
  userId: Id
  nickname: string
  avatar: string
  isMe: boolean
  messageType: ChatMessageType
  content: string
  imageUrl: string
  addtime: number | string
  isRecall: boolean
  recallTime?: string
  quoteId?: Id
  quoteContent?: string
  quoteSender?: string
  /** Id from the sender's app; other users don't get it. */
  clientMsgId?: string
  /** Size of an image. */
  width?: number | null
  height?: number | null
  /** Size and cover of a video. */
  videoWidth?: number | null
  videoHeight?: number | null
  poster?: string
}

/** The other user of a private chat, with the chat's id. */
export interface ChatPeerInfo {
  /** Null if there is no chat yet, and the request doesn't create it. */
  sessionId: number | null
  userId: number
  nickname: string
  avatar: string
  tag: string
  tag2: string
  city: string
  business1: string
  onlineStatus: number
  isSwappedCard: boolean
}

export interface ChatSearchHit {
  messageId: number
  senderName: string
  sendTime: string
  content: string
  /** The chat, if all chats were searched. */
  sessionId?: number
  sessionType?: ChatSession['type']
  sessionName?: string
  peerUserId?: number
  peerName?: string
}

export interface GroupSearchHit {
  sessionId: number
  name: string
  avatar: string
  memberCount: number
}

export interface GroupJoinCheck {
  joined: boolean
  /** 1: only followers of the owner may join. */
  needFollow: number
  isFollowing: boolean
  creatorId?: number | null
  /** "group_not_exist" if there is no such group, or no longer. */
  status?: string
}

export interface GroupInfo {
  sessionName: string
  sessionAvatar: string
  sessionIntro: string
  memberCount: number
  /** Members only. */
  announcement?: string
}

export interface GroupSettings {
  sessionId: number
  sessionName?: string
  sessionIntro?: string
  /** File key. */
  sessionAvatar?: string
  adminChanges?: { userId: Id; role: number }[]
}

export interface GroupMember {
  userId: number
  /** One of `GROUP_ROLE`. */
  role: number
  userName: string
  userAvatar: string
}

export interface GroupCandidate {
  userId: number
  nickname: string
  avatar: string
}

export interface ChatSettings {
  isMute: number
  isTop: number
  isBlock: number
}

/** Pages count from 1. A page with fewer rows than `pageSize` is the last one. */
interface CardPaging {
  page: number
  pageSize: number
}

export type CardAnswer = typeof CARD_STATE.exchanged | typeof CARD_STATE.declined

/** A request to exchange business cards, with the other user's card. */
export interface CardExchangeRequest {
  id: number
  /** `typeid` and `status`: one of `CARD_STATE`. */
  typeid: number
  status: number
  statusText: string
  /** Days until an open request expires. */
  remainDays: number
  addtime: string
  userId: number
  nickname: string
  avatar: string
  /** In percent. */
  matchScore: number
  city: string
  title: string
  business: string
  company: string
  /** Empty if the other user hides it. */
  email: string
  /** The sender, in received requests. */
  userxid?: number
  userxname?: string
  /** The recipient, in sent requests. */
  useroid?: number
  useroname?: string
}

/** A user whom a match proposes. Fields that they hide are empty. */
export interface MatchCandidate {
  userId: number
  nickname: string
  avatar: string
  /** Such as "5km" or "附近"; empty if unknown or hidden. */
  distance: string
  /** In percent, with the reasons. */
  matchScore: number
  matchReasons: string[]
  city: string
  title: string
  business1: string
  business2: string
  company: string
  email: string
  /** Identities that they are looking for. */
  lookFor: string[]
  effectiveLevel: string
  levelName: string
  levelDesc: string
  levelIcon: string
}

export interface SentMessage {
  messageId: number
  addtime: number
  imageUrl: string
}

export interface MessageExtras {
  quoteId?: Id
  /** Idempotency key: the server stores a repeated message once. */
  clientMsgId?: string
}

/** "/open/chat": chats, messages, groups and business cards. */
export const chatApi = {
  /** Up to 300 chats after the first `offset`. */
  getSessions: (options?: RequestOptions, offset?: number) =>
    http.get<{ list: ChatSession[]; total: number; hasMore: boolean }>(
      '/open/chat/sessions',
      { offset },
      options,
    ),

  getUnreadCount: countUnreadChatMessages,

  /** Hides a chat until its next message after `seenId`. */
  deleteSession: (sessionId: Id, seenId: number) =>
    http.post<null>('/open/chat/session/delete', { sessionId, seenId }),

  clearMessages: (sessionId: Id) => http.post<null>('/open/chat/session/clear', { sessionId }),

  getOrCreatePrivateChat: (targetUserId: Id, options?: RequestOptions) =>
    http.post<{ sessionId: number }>('/open/chat/private', { targetUserId }, options),

  /** Creates the chat if it doesn't exist, unless `create` is 'false'. */
  getChatByUserId: (userId: Id, query: { create?: 'false' } = {}, options?: RequestOptions) =>
    http.get<ChatPeerInfo>('/open/chat/chat', { userId, ...query }, options),

  getFriends: () => http.get<Page<GroupCandidate>>('/open/chat/friends'),

  /**
   * Cursor pagination: the newest messages, or those before `lastMessageId`, newest first. Also marks messages as read:
   * up to `seenId` (0: none), or all if it is undefined.
   */
  getMessages: (
    sessionId: Id,
    lastMessageId?: Id | null,
    pageSize?: number,
    seenId?: number,
    options?: RequestOptions,
  ) =>
    http.get<ChatMessage[]>(
      '/open/chat/messages',
      { sessionId, pageSize: pageSize || 20, lastMessageId: lastMessageId || undefined, seenId },
      options,
    ),

  /** The messages that follow `afterMessageId`, newest first. */
  getMessagesAfter: (sessionId: Id, afterMessageId: Id, pageSize: number, seenId: number) =>
    http.get<ChatMessage[]>('/open/chat/messages', { sessionId, pageSize, afterMessageId, seenId }),

  sendMessage: (
    sessionId: Id,
    content?: string,
    messageType?: ChatMessageType,
    imageUrl?: string,
    { quoteId, clientMsgId }: MessageExtras = {},
    options?: RequestOptions,
  ) =>
    http.post<SentMessage>(
      '/open/chat/send',
      {
        sessionId,
        messageType: messageType || MESSAGE.text,
        content: content || undefined,
        imageUrl: imageUrl || undefined,
        quoteId: quoteId || undefined,
        clientMsgId: clientMsgId || undefined,
      },
      options,
    ),

  deleteMessage: (messageId: Id) => http.post<null>('/open/chat/delete', { messageId }),

  recallMessage: (messageId: Id) => http.post<{ recallTime: string }>('/open/chat/recall', { messageId }),

  searchMessages: (sessionId: Id, keyword: string, page: number) =>
    http.get<Page<ChatSearchHit>>('/open/chat/messages/search', { sessionId, keyword, page }),

  searchAllMessages: (keyword: string, page?: number, pageSize?: number, options?: RequestOptions) =>
    http.get<Page<ChatSearchHit>>(
      '/open/chat/messages/searchAll',
      { keyword, page: page || 1, pageSize: pageSize || 20 },
      options,
    ),

  searchGroups: (keyword: string, page?: number, pageSize?: number) =>
    http.get<Page<GroupSearchHit>>(
      '/open/chat/group/search',
      { keyword, page: page || 1, pageSize: pageSize || 20 },
      { silent: true },
    ),

  /**
   * `memberIds` are joined by ",". `needFollow` 1: only followers of the owner may join. `clientId` is an idempotency
   * key: a repeated request creates no second group.
   */
  createGroup: (
    name: string,
    intro?: string,
    memberIds?: string,
    isPublic?: number | null,
    needFollow?: number,
    clientId?: string,
  ) => {
    const group = {
      name,
      intro: intro || '',
      memberIds: memberIds || '',
      isPublic: isPublic ?? 1,
      needFollow: needFollow || 0,
    }
    const send = (clientId?: string) =>
      http.post<{ sessionId: number }>('/open/chat/group', { ...group, clientId })
    return clientId ? sendWithClientId(['group', group], clientId, send) : send()
  },

  joinGroup: (groupId: Id, options?: RequestOptions) =>
    http.post<null>('/open/chat/join', { groupId }, options),

  quitGroup: (groupId: Id) => http.post<null>('/open/chat/quit', { groupId }),

  dissolveGroup: (groupId: Id) => http.post<null>('/open/chat/dissolve', { groupId }),

  checkJoinGroup: (groupId: Id, options?: RequestOptions) =>
    http.get<GroupJoinCheck>('/open/chat/checkJoin', { groupId }, options),

  getGroupManage: (groupId: Id, options?: RequestOptions) =>
    http.get<GroupInfo>('/open/chat/group/manage', { groupId }, options),

  saveGroupManage: (settings: GroupSettings) => http.postJson<null>('/open/chat/group/manage', settings),

  updateAnnouncement: (groupId: Id, announcement: string) =>
    http.post<null>('/open/chat/group/announcement', { groupId, announcement }),

  getGroupMembers: (groupId: Id, options?: RequestOptions) =>
    http.get<GroupMember[]>('/open/chat/group/members', { groupId }, options),

  /** Sends invitations. `userIds` are joined by ",". */
  addGroupMembers: (groupId: Id, userIds: string, clientId?: string) =>
    http.post<null>('/open/chat/group/addMember', { groupId, userIds, clientId }),

  removeGroupMember: (groupId: Id, targetUserId: Id) =>
    http.post<null>('/open/chat/group/removeMember', { groupId, targetUserId }),

  /** `keyword`: part of a name. */
  getAddableMembers: (groupId: Id, keyword?: string) =>
    http.get<GroupCandidate[]>('/open/chat/group/addableMembers', { groupId, keyword }),

  getRemovableMembers: (groupId: Id, keyword?: string) =>
    http.get<GroupCandidate[]>('/open/chat/group/removableMembers', { groupId, keyword }),

  /** Undefined settings stay as they are. */
  updateMemberSettings: (sessionId: Id, isMute?: number, isTop?: number, isBlock?: number) =>
    http.post<null>('/open/chat/member/settings', { sessionId, isMute, isTop, isBlock }),

  getMemberSettings: (sessionId: Id, options?: RequestOptions) =>
    http.get<ChatSettings>('/open/chat/member/settings', { sessionId }, options),

  getNewCards: () => http.get<CardExchangeRequest[]>('/open/chat/cards/new'),

  /** Pages use `sendBusinessCard` instead, which also shows errors. */
  sendCard: (targetUserId: Id) =>
    http.postJson<{ sessionId?: number | null } | null>(
      '/open/chat/card/send',
      { targetUserId },
      { silent: true },
    ),

  /** Without a page: the first 200, beginning with those that wait for an answer. */
  getReceivedCards: (paging?: CardPaging & { onlyOpen?: 1 }) =>
    http.get<CardExchangeRequest[]>('/open/chat/card/received', paging),

  getSentCards: (paging: CardPaging) =>
    http.get<CardExchangeRequest[]>('/open/chat/card/sent', { includeExpired: 1, ...paging }),

  getExchangeCards: (paging: CardPaging) =>
    http.get<CardExchangeRequest[]>('/open/chat/card/exchange', paging),

  /** The reply may contain a text for the user. */
  handleCard: (cardId: Id, decision: CardAnswer) =>
    http.post<string | null>('/open/chat/card/handle', { cardId, typeId: decision }),

  /** Hides a card from the list of requests or from that of exchanged cards. */
  deleteCard: (cardId: Id, list: 'requests' | 'exchange') =>
    http.postJson<null>('/open/chat/card/delete', { cardId, list }),

  getCardStatus: (userId: Id, options?: RequestOptions) =>
    http.get<{ status: number | null; remainDays: number }>('/open/chat/card/status', { userId }, options),

  /**
   * Uses up one of the day's matches, unless nobody is found. `clientId` is an idempotency key. The reply's `count` is
   * the number of matches left. Rejects with code 429 if there were none left.
   */
  getMatchUsers: (
    count?: number,
    clientId?: string,
  ): Promise<ApiResponse<MatchCandidate[]> & { count?: number }> =>
    http.get<MatchCandidate[]>(
      '/open/mine/card/match/list',
      { count: count || 6, clientId },
      { silent: true },
    ),
}

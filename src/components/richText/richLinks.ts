import type { Id, Page } from '@/api/records'
import { searchApi } from '@/api/search'
import * as dialogs from '@/platform/dialogs'
import * as navigation from '@/platform/navigation'
import { logger } from '@/utils/logger'
import { topicUrl, userUrl } from '@/utils/page/open'
import { mentionCandidates, TOPIC_PATTERN, MENTION_PATTERN } from '#shared/mentions'

export interface Segment {
  type: 'text' | 'topic' | 'user'
  text: string
  /** Name of the topic or user, without "#" or "@". */
  value: string
  /** Candidates for a user's name, which may continue after the link; longest first. */
  names?: string[]
}

interface FoundTopic {
  talkid?: Id
  talkname?: string
  urlimg?: string
}

interface FoundUser {
  userId?: Id
  userid?: Id
  addcode?: Id
  nickname?: string
  addname?: string
  name?: string
}

const MAX_NAME_CHARS = 31

/** Caches for lookups: links only contain names, not ids. */
const knownTopics = new Map<string, FoundTopic>()
const knownUsers = new Map<string, Id>()

/** Splits a text into plain text, #topics# and @users. A link that begins within another one is ignored. */
export function parseSegments(text: string): Segment[] {
  const links = [...findLinks(text, TOPIC_PATTERN, 'topic'), ...findLinks(text, MENTION_PATTERN, 'user')]
  links.sort((a, b) => a.start - b.start)

  const segments: Segment[] = []
  let position = 0
  const addPlain = (end: number) => {
    const plain = text.slice(position, end)
    if (plain) segments.push({ type: 'text', text: plain, value: plain })
  }
  for (const { start, ...link } of links) {
    if (start < position) continue
    addPlain(start)
    segments.push(link)
    position = start + link.text.length
  }
  addPlain(text.length)
  return segments
}

function findLinks(text: string, pattern: RegExp, type: 'topic' | 'user'): (Segment & { start: number })[] {
  return [...text.matchAll(pattern)]
    .map((match) => ({
      type,
      text: match[0],
      value: match[1].trim(),
      start: match.index,
      ...(type === 'user' && {
        names: mentionCandidates(text.slice(match.index, match.index + MAX_NAME_CHARS), 1)[0],
      }),
    }))
    .filter(({ value }) => value)
}

let latestRequest = 0

/**
 * Guards against race conditions: the returned function tells whether the request is still current. A tap on
 * another link or leaving the page ends it.
 */
function beginRequest(): () => boolean {
  const [request, page] = [++latestRequest, navigation.pages().at(-1)]
  return () => request === latestRequest && page === navigation.pages().at(-1)
}

/** Resolves with whether the topic's page has opened. A toast reports a failure. */
export async function openTopicByName(name: string): Promise<boolean> {
  const word = name.trim()
  if (!word) return false

  const isCurrent = beginRequest()
  try {
    const topic = knownTopics.get(word) ?? (await findTopic(word))
    if (!isCurrent()) return false
    if (topic) return await navigation.push(topicUrl(topic.talkid!, topic.talkname, topic.urlimg))
    dialogs.toast('话题不存在或已下线')
  } catch (error) {
    logger.warn('[rich-link] 打开话题失败:', word, error)
    if (isCurrent()) dialogs.toast('话题打开失败，请稍后重试')
  }
  return false
}

async function findTopic(name: string): Promise<FoundTopic | undefined> {
  const topics: FoundTopic[] = listOf((await searchApi.findTopics(name)).data)
  const wanted = name.toLowerCase() // the server ignores case as well
  const found = topics.find(({ talkname }) => talkname?.trim().toLowerCase() === wanted) ?? topics[0]
  if (!found?.talkid) return undefined

  const topic = { ...found, talkname: found.talkname || name }
  knownTopics.set(name, topic)
  return topic
}

/** Resolves with whether the user's page has opened. A toast reports a failure. */
export async function openUserByNickname(nickname: string, names = [nickname]): Promise<boolean> {
  const name = nickname.trim()
  if (!name) return false

  const isCurrent = beginRequest()
  try {
    const id = knownUsers.get(names[0]) ?? (await findUser(name, names))
    if (!isCurrent()) return false
    if (id) return await navigation.push(userUrl(id))
    dialogs.toast('未找到该用户')
  } catch (error) {
    logger.warn('[rich-link] 打开用户主页失败:', name, error)
    if (isCurrent()) dialogs.toast('用户主页打开失败，请稍后重试')
  }
  return false
}

async function findUser(name: string, names: string[]): Promise<Id | undefined> {
  const users: FoundUser[] = listOf((await searchApi.findUsers(name)).data)
  const exactName = names.find((candidate) => users.some((user) => nameOf(user) === candidate))
  const user = exactName
    ? users.find((candidate) => nameOf(candidate) === exactName)
    : longestThatBeginsWith(name, users)
  const id = user?.userId || user?.userid || user?.addcode
  if (id) knownUsers.set(names[0], id)
  return id
}

/** A link ends at the first character that it can't contain, so the user's name may be longer. */
function longestThatBeginsWith(name: string, users: FoundUser[]): FoundUser | undefined {
  const candidates = users.filter((user) => nameOf(user).startsWith(name))
  return candidates.sort((a, b) => nameOf(b).length - nameOf(a).length)[0]
}

const nameOf = ({ nickname, addname, name }: FoundUser): string => (nickname || addname || name || '').trim()

const listOf = <T>(data: T[] | Page<T> | null): T[] => (Array.isArray(data) ? data : (data?.list ?? []))

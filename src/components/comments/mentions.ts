import { userApi } from '@/api/user'
import { type ShareFriend, loadFans, toFan } from '@/components/share/fanShare'

const MAX_CANDIDATES = 50

/** Users to suggest for a mention: the newest fans, or friends if there are none. */
export async function loadMentionCandidates(userId: string): Promise<ShareFriend[]> {
  const fans = await loadFans(userId)
  return withoutDuplicates(fans.length ? fans : await loadFriends(userId))
}

async function loadFriends(userId: string): Promise<ShareFriend[]> {
  try {
    const { data } = await userApi.getFriends(userId, 1, MAX_CANDIDATES)
    return (data?.list ?? []).map(toFan)
  } catch {
    return [] // friends are only a fallback
  }
}

function withoutDuplicates(people: ShareFriend[]): ShareFriend[] {
  const known = new Set([''])
  return people.filter(({ addcode }) => !known.has(addcode) && known.add(addcode))
}

export interface MentionedText {
  text: string
  /** In the order of selection. */
  userIds: string[]
}

/** Appends a mention to the text, or removes it. */
export function toggleMention({ text, userIds }: MentionedText, person: ShareFriend): MentionedText {
  const mention = `@${person.nickname} `
  return userIds.includes(person.addcode)
    ? { text: text.replace(mention, () => ''), userIds: userIds.filter((id) => id !== person.addcode) }
    : { text: text + mention, userIds: [...userIds, person.addcode] }
}

/** What a card already knows of the post that it opens. */
export interface KnownPost {
  id: string | number
  title: string
  /** The cover as the card shows it; empty when there is none. */
  img: string
  /** The cover's width divided by its height; missing as long as nobody has seen it. */
  ratio?: number
  avatar: string
  nickname: string
  likeCount?: number
  isLiked?: boolean
}

const LIMIT = 20
const posts = new Map<string, KnownPost>()

/** To be called in the tap: the post's page shows this at once, while the rest loads. */
export function rememberPost(post: KnownPost): void {
  const key = String(post.id)
  posts.delete(key)
  posts.set(key, { ...post })
  if (posts.size > LIMIT) posts.delete(posts.keys().next().value!)
}

/** What the tapped card knew, or null when the page was opened in another way. */
export function knownPost(id: string | number): KnownPost | null {
  return posts.get(String(id)) ?? null
}

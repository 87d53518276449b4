/** What a card already knows of the post that it opens. */
export interface PostPlaceholder {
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

let tapped: PostPlaceholder | null = null

/** To be called in the tap: the post's page shows this at once, while the rest loads. */
export function setPostPlaceholder(post: PostPlaceholder): void {
  tapped = post
}

/**
 * What the tapped card knew, or null when the page was opened in another way. Handed out once: by the next
 * visit the marks, and the user, may be others.
 */
export function takePostPlaceholder(id: string | number): PostPlaceholder | null {
  if (String(tapped?.id) !== String(id)) return null

  const post = tapped
  tapped = null
  return post
}

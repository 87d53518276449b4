/** Data of a post from the card that opens it. */
export interface PostPlaceholder {
  id: string | number
  title: string
  /** The cover in the size of the card; "" without one. */
  img: string
  /** Aspect ratio (width / height) of the cover, if known. */
  ratio?: number
  avatar: string
  nickname: string
  likeCount?: number
  isLiked?: boolean
}

let tapped: PostPlaceholder | null = null

/** Call this at the tap: the post's page shows the placeholder until the post has loaded. */
export function setPostPlaceholder(post: PostPlaceholder): void {
  tapped = post
}

/** The placeholder of this post, or null. Can be taken once: by the next visit it may be out of date. */
export function takePostPlaceholder(id: string | number): PostPlaceholder | null {
  if (String(tapped?.id) !== String(id)) return null

  const post = tapped
  tapped = null
  return post
}

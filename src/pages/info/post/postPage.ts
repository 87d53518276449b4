import type { PagePath } from '@/platform/navigation'

/** What tells one page of a post from another. */
export interface PostPage {
  /** Names the page in the log. */
  tag: string
  route: PagePath
  /** What the post is when its record does not say. */
  typeid?: number
  /** A collect that fails is not worth a word. */
  collectsSilently: boolean
  /** The kind that cards name, and the title of a share without one. */
  shareType: string
  shareTitle: string
  /** Does not ask whether the viewer may open the exhibition that the post points to. */
  trustsExhibition?: boolean
}

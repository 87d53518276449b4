/** The kinds of what is published, as the column `kind` and the app know them. */
export const KIND = {
  question: 1,
  exhibition: 2,
  groupTour: 11,
  visa: 12,
  picturePost: 31,
  video: 35,
  activity: 50,
} as const

export type Kind = (typeof KIND)[keyof typeof KIND]

/** What the feeds mix. In SQL: `kind IN(${POSTS})`. */
export const POSTS: readonly Kind[] = [KIND.question, KIND.exhibition, KIND.picturePost, KIND.video]

export const PRODUCTS: readonly Kind[] = [KIND.groupTour, KIND.visa]

/** The number of `status` that makes a content of this kind public. */
export function publicStatus(kind: Kind): number {
  if (PRODUCTS.includes(kind)) return 2
  return kind === KIND.activity ? 1 : 5
}

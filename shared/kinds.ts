/** Kinds of content: `kind` in the database, `typeid` of posts in requests and replies. */
export const KIND = {
  question: 1,
  exhibition: 2,
  groupTour: 11,
  visa: 12,
  picturePost: 31,
  video: 35,
  activity: 50,
} as const

/** Types of products in requests and replies. The database and lists of posts use `KIND` for them. */
export const PRODUCT_TYPE = { groupTour: 1, visa: 2 } as const

export type Kind = (typeof KIND)[keyof typeof KIND]

/** The kinds of what is published: the server's column `kind`, and `typeid` in its replies. */
export const KIND = {
  question: 1,
  exhibition: 2,
  groupTour: 11,
  visa: 12,
  picturePost: 31,
  video: 35,
  activity: 50,
} as const

/** What sets tours and visa services apart in the replies about products. */
export const PRODUCT_TYPE = { groupTour: 1, visa: 2 } as const

export type Kind = (typeof KIND)[keyof typeof KIND]

// How things stand, by the numbers that the server keeps and its replies bear as `statusid` or `statusId`.

/** Of whatever kind: it waits for its author. */
export const DRAFT = 0

/** Posts, questions, videos and exhibitions. Other servers also know public ones that are `locked`. */
export const POST_STATE = { draft: DRAFT, public: 5, offline: 6, locked: 7 } as const

/** Tours and visa services, which somebody reviews before they are on sale. */
export const PRODUCT_STATE = {
  draft: DRAFT,
  inReview: 1,
  public: 2,
  rejected: 3,
  offline: 4,
  offlineInReview: 5,
} as const

export const ACTIVITY_STATE = { draft: DRAFT, public: 1, offline: 2 } as const

/** Tickets for activities, as their holders see them. */
export const TICKET_STATE = { open: 1, used: 2, refunded: 3 } as const

/** Requests to exchange business cards. */
export const CARD_STATE = { open: 0, exchanged: 1, declined: 2, expired: 3 } as const

/** How far somebody is with being verified as a person, an enterprise or in a role. */
export const VERIFICATION = { none: 0, inReview: 1, verified: 2, rejected: 3 } as const

/** In place of a state that has not come yet: nothing is said or offered that may be wrong. */
export const UNKNOWN_STATE = -1

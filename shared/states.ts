// States of records, as numbers in the database and in replies (`statusid` or `statusId`).

/** Drafts have the same number for all kinds of content. */
export const DRAFT = 0

/** Posts, questions, videos and exhibitions. Our own server never sends `locked`. */
export const POST_STATE = { draft: DRAFT, public: 5, offline: 6, locked: 7 } as const

/** Group tours and visa services, which are reviewed before they go on sale. */
export const PRODUCT_STATE = {
  draft: DRAFT,
  inReview: 1,
  public: 2,
  rejected: 3,
  offline: 4,
  offlineInReview: 5,
} as const

export const ACTIVITY_STATE = { draft: DRAFT, public: 1, offline: 2 } as const

/** Tickets for activities, in replies to their holders. */
export const TICKET_STATE = { open: 1, used: 2, refunded: 3 } as const

/** Requests to exchange business cards. */
export const CARD_STATE = { open: 0, exchanged: 1, declined: 2, expired: 3 } as const

/** Progress of a user's verification (renzheng) as a person, as an enterprise or in a role. */
export const VERIFICATION = { none: 0, inReview: 1, verified: 2, rejected: 3 } as const

/** Placeholder until a state has loaded, so that pages show nothing that may be wrong. */
export const UNKNOWN_STATE = -1

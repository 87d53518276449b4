// Who may do what with a post, by the numbers that the server keeps and its replies bear.

/** Who sees it: `datapower`. The last two name people. */
export const SEEN_BY = { all: 0, friends: 1, author: 2, some: 3, allBut: 4 } as const

/** Who may comment on it, and who may pass it on: `whocanping`, `whocanzhuan`. */
export const OPEN_TO = { all: 0, fans: 1, friends: 2, author: 3 } as const

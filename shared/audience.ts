// Privacy settings of a post, as numbers in the API and the database. "Friends" are users who follow each other.

/** Who can see a post (`datapower`). `some` and `allBut` come with a list of users. */
export const VISIBILITY = { all: 0, friends: 1, author: 2, some: 3, allBut: 4 } as const

/** Who can comment on a post (`whocanping`) and share it (`whocanzhuan`). */
export const INTERACTION_RIGHT = { all: 0, fans: 1, friends: 2, author: 3 } as const

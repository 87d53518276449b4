/** Ids of the demo accounts with a full profile, by what they are known for. */
export const AUTHOR_IDS = {
  planner: 1,
  designer: 2,
  homeware: 3,
  reporter: 4,
  travel: 5,
  gifts: 6,
  buyer: 7,
  gadgets: 9,
  beauty: 10,
  machines: 11,
  tea: 12,
  videos: 13,
  energy: 14,
  toys: 15,
  venue: 16,
  fabrics: 17,
  freight: 18,
  robots: 19,
  medical: 20,
} as const

export type Author = keyof typeof AUTHOR_IDS

/** The lists and trees from which users choose: the numbers of `dics.type`. */
export const CHOICE = { category: 2, region: 3, profession: 6, industry: 7, activity: 8 } as const

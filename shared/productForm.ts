/** So many choices, and so many documents, the form of a product takes. */
export const MOST_ROWS = 50

export const TOO_MANY_ROWS = `最多填写${MOST_ROWS}项`

/** So many choices, and so many documents, the form of a product takes. */
export const MAX_PRODUCT_ROWS = 50

export const TOO_MANY_ROWS = `最多填写${MAX_PRODUCT_ROWS}项`

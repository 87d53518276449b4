/** Maximum number of price options, and of required documents, of a product. */
export const MAX_PRODUCT_ROWS = 50

export const TOO_MANY_ROWS = `最多填写${MAX_PRODUCT_ROWS}项`

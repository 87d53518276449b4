/** Masks the number of an identity document: "E****0001". */
export const maskCardNo = (cardNo = ''): string =>
  cardNo.length > 4 ? cardNo[0] + '*'.repeat(cardNo.length - 5) + cardNo.slice(-4) : cardNo

/** The numbers in an order are masked this long after it has ended. */
export const KEPT_NUMBERS_DAYS = 30

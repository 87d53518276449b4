/** A number as it may be read over one's shoulder. */
export const maskedPhone = (phone: string): string =>
  phone.length < 11 ? phone : `${phone.slice(0, 3)}****${phone.slice(7)}`

/** Masks a phone number: "138****5678". */
export const maskedPhone = (phone: string): string =>
  phone.length < 11 ? phone : `${phone.slice(0, 3)}****${phone.slice(7)}`

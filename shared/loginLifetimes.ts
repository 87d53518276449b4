/** Lifetime of a login code. The privacy policy and the text message state it, too. */
export const LOGIN_CODE_MINUTES = 5

/** Lifetime of a session after its last use, and of the stored IP address of a login. */
export const LOGIN_DAYS = 30

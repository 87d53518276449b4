/** Lifetime of the codes sent for logins and account changes. The privacy policy states it. */
export const LOGIN_CODE_MINUTES = 5

/** Lifetime of a session after its last use, and of the stored IP address of a login. */
export const LOGIN_DAYS = 30

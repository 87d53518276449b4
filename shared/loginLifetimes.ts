/** How long a login code can be used. The privacy policy and the text message name it, too. */
export const LOGIN_CODE_MINUTES = 5

/** How long a login lasts after its last use, and how long the server knows from which address it came. */
export const LOGIN_DAYS = 30

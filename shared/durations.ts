/** Not in `date.ts`: the linter keeps the phone's own clock from whoever reads times by that. */
export const MINUTE_MS = 60_000
export const HOUR_MS = 60 * MINUTE_MS
export const DAY_MS = 24 * HOUR_MS

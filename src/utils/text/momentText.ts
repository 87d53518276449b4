import { parseMoment } from '#shared/date'

/** Converts a time of the server, "2026-03-05 14:03:00", to the user's time zone. Keeps other texts. */
export function momentText(written: string): string {
  const date = parseMoment(written)
  return isNaN(date.getTime()) ? written : date.toLocaleString('sv')
}

/** The user's time zone, for times that the server formats. */
export const ownZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone

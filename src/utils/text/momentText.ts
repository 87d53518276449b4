import { parseMoment } from '#shared/date'

/**
 * When something has happened, "2026-03-05 14:03:00" as the server writes it, by the clock of whoever reads it. What is
 * no time stays as it is.
 */
export function momentText(written: string): string {
  const date = parseMoment(written)
  return isNaN(date.getTime()) ? written : date.toLocaleString('sv')
}

/** The zone of that clock, for what the server writes out itself. */
export const ownZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone

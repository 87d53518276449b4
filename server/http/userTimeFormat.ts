import type { FastifyRequest } from 'fastify'
import { text } from './input'
import { timeText } from '../time'

/**
 * Returns a formatter for times in files that the server writes, such as "2026-03-05 14:03". They are in the time zone
 * that the app sends as `zone`, or else in China's.
 */
export function userTimeFormat(request: FastifyRequest): (ms: number) => string {
  try {
    const timeZone = text(request, 'zone')
    return new Intl.DateTimeFormat('sv-SE', { timeZone, dateStyle: 'short', timeStyle: 'short' }).format
  } catch {
    return (ms) => timeText(ms).slice(0, 16)
  }
}

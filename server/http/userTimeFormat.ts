import type { FastifyRequest } from 'fastify'
import { text } from './input'
import { timeText } from '../time'

/**
 * Tells when something has happened by the clock of whoever asks, "2026-03-05 14:03", where the server writes out what
 * the app can't. The app names its `zone`; without one that is known it is China's.
 */
export function userTimeFormat(request: FastifyRequest): (ms: number) => string {
  try {
    const timeZone = text(request, 'zone')
    return new Intl.DateTimeFormat('sv-SE', { timeZone, dateStyle: 'short', timeStyle: 'short' }).format
  } catch {
    return (ms) => timeText(ms).slice(0, 16)
  }
}

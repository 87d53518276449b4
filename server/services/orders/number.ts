import { randomInt } from 'node:crypto'

/** Fifteen digits that nobody guesses: whoever names those of a ticket may see it. */
export const orderNumber = (): string =>
  String(randomInt(1, 10)) + Array.from({ length: 14 }, () => randomInt(10)).join('')

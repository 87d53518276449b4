import { randomInt } from 'node:crypto'

/** Fifteen random digits that can't be guessed: a ticket's number gives access to it. */
export const orderNumber = (): string =>
  String(randomInt(1, 10)) + Array.from({ length: 14 }, () => randomInt(10)).join('')

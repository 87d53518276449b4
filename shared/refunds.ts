/** Usual deadline: a ticket can be returned, and a tour cancelled, until this many hours before the start. */
export const REFUND_HOURS = 24

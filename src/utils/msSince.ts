/**
 * How far the phone's clock is from `time`, in ms. Somebody may have put it back since then: what should last for a
 * moment must not last until the clock has caught up.
 */
export const msSince = (time: number): number => Math.abs(Date.now() - time)

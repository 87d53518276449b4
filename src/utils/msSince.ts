/**
 * Milliseconds between `time` and now. Never negative: if the phone's clock was set back meanwhile, a short
 * timeout must not last until the clock has caught up.
 */
export const msSince = (time: number): number => Math.abs(Date.now() - time)

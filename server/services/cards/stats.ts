import { CARD_STATE } from '#shared/states'
import type { Context } from '../../context'
import { dayStart } from '../../time'

/** Users with a known position, and card exchanges today. */
export const matchingStats = ({ db, now }: Context) => ({
  participantCount: db.value<number>(
    'SELECT count(*) FROM users WHERE deleted_at IS NULL AND lat BETWEEN -90 AND 90',
  )!,
  todayConnectCount: db.value<number>(
    `SELECT count(*) FROM cards WHERE status = ${CARD_STATE.exchanged} AND handled_at >= ?`,
    dayStart(now()),
  )!,
})

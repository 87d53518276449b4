import { CARD_STATE } from '#shared/states'
import type { Context } from '../../context'
import { dayStart } from '../../time'
import { POSITION_LIFETIME_MS } from './candidates'

/** Users whose position is known and recent, and card exchanges today. */
export const matchingStats = ({ db, now }: Context) => ({
  participantCount: db.value<number>(
    `SELECT count(*) FROM users WHERE deleted_at IS NULL AND lat BETWEEN -90 AND 90
       AND (located_at IS NULL OR located_at > ?)`,
    now() - POSITION_LIFETIME_MS,
  )!,
  todayConnectCount: db.value<number>(
    `SELECT count(*) FROM cards WHERE status = ${CARD_STATE.exchanged} AND handled_at >= ?`,
    dayStart(now()),
  )!,
})

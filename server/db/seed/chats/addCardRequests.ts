/*
 * Fills `cards` with requests to and from the planner account in each status, then with exchanges
 * between other accounts. All times are counted back from now.
 */
import { DAY_MS } from '#shared/durations'
import type { Context } from '../../../context'
import { type Author, AUTHOR_IDS } from '../authors'

const ME = AUTHOR_IDS.planner

const EXCHANGED_TODAY: readonly (readonly [from: Author, to: Author])[] = [
  ['machines', 'freight'],
  ['fabrics', 'tea'],
  ['toys', 'robots'],
  ['beauty', 'medical'],
  ['energy', 'venue'],
]

/** Adds requests for business cards. `status`: 0 open, 1 exchanged, 2 declined. */
export function addCardRequests({ db, now }: Context): void {
  // An open request has no `handled_at`; an answered one was handled a day ago unless told
  // otherwise.
  const add = (
    from_id: number,
    to_id: number,
    status: number,
    daysAgo: number,
    answeredDaysAgo = 1,
  ): number =>
    db.insert('cards', {
      from_id,
      to_id,
      status,
      created_at: now() - daysAgo * DAY_MS,
      handled_at: status ? now() - answeredDaysAgo * DAY_MS : null,
    })
  for (const [i, sender] of [AUTHOR_IDS.beauty, AUTHOR_IDS.energy, AUTHOR_IDS.robots].entries())
    add(sender, ME, 0, i + 1)
  add(ME, AUTHOR_IDS.medical, 0, 2)
  add(ME, AUTHOR_IDS.reporter, 2, 6)
  add(ME, AUTHOR_IDS.fabrics, 0, 9)
  add(AUTHOR_IDS.tea, ME, 1, 12)
  // Requested a day ago and answered 24 minutes apart, as 1/60 of a day: 0, 24, 48, 72 and 96
  // minutes ago.
  for (const [i, [from, to]] of EXCHANGED_TODAY.entries()) add(AUTHOR_IDS[from], AUTHOR_IDS[to], 1, 1, i / 60)
}

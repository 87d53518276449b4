/*
 * Plays seeded random walks over an activity and a tour, calling the order services directly, and
 * checks the database and the notices after each step. `openMarket` sets up a merchant, three
 * buyers and two paid bookings of each kind, `act` draws and runs one action, and `faultsOf`
 * returns what is wrong as sentences. `Memory` links the steps of a walk: `readNotices` stores
 * there what buyers were promised, and later steps are measured against it. Whether a refund can
 * be had is tried for real in a transaction that is rolled back. All walks share one server, its
 * database and its clock, so queries must be limited to the market of the current walk.
 */
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import type { ActivityForm } from '#shared/activityForm'
import { DAY_MS, HOUR_MS } from '#shared/durations'
import { ACTIVITY_STATE, TICKET_STATE } from '#shared/states'
import { ApiError } from '../../http/reply'
import type { Save } from '../../http/saves'
import { startServer, type TestServer } from '../../testing'
import { timeText } from '../../time'
import { block, unblock } from '../accounts/blacklist'
import { deleteActivity, saveActivity, takeOffline } from '../activities/publishing'
import { signUp } from '../activities/signUp'
import type { ContentRow } from '../content/content'
import { KIND } from '../content/kinds'
import { restoreUser, suspendUser } from '../moderation'
import { createOrder } from '../products/orders'
import { approveProduct, deleteProduct, saveProduct, takeProductOffline } from '../products/publishing'
import { askRefund, cancelOrder } from './bought'
import { processDueOrders } from './dueOrders'
import { knownEvent } from './knownEvents'
import { payOrder } from './payments'
import { answerRefund } from './sold'
import { checkInTicket, listTickets, refundTicket } from './tickets'
import type { OrderRow } from './transitions'

// Seeded random walks: buyers, a merchant, the operator and the clock act in any order. After each step, places and
// money must add up, and everybody must be able to do what the notices have promised them. After changing orders, try
// more seeds:
//
//   RUNS=2000 npx vitest run server/services/orders/orderWalks.test.ts
const RUNS = Number(process.env.RUNS ?? 12)
/**
 * Walks use the seeds from FIRST_SEED + 1 on: FIRST_SEED=56 with RUNS=1 plays seed 57 alone. The
 * clock then starts at another time than after 56 earlier walks.
 */
const FIRST_SEED = Number(process.env.FIRST_SEED ?? 0)
const STEPS_PER_RUN = 25

/**
 * Two buyers get a booking at the start, so one of the three places at the activity is left to
 * compete for, and two of the tour's four seats (`PLACES + 1` in stock).
 */
const PLACES = 3
const PRICE = 50
const GUEST = { name: '林小舟', certType: '护照', certNo: 'E1', phone: '13800000001' }
const TRAVELER = { name: '林小舟', cardType: '护照', cardNo: 'E1', phone: '13800000001', email: '' }
const BOOKER = { name: '林小舟', phone: '13800000001', email: '', remark: '' }

/**
 * Words of notices that promise a refund, and until when: with the end of the order, and the time of the notice. The first
 * one that fits counts. Those of `SUSPENDED` hold until the merchant is restored.
 */
const PROMISES: [RegExp, (end: number, now: number) => number][] = [
  [/随时|》已取消/, () => Infinity],
  [/结束后一周内/, (end) => end + 7 * DAY_MS],
  [/一周内/, (_end, now) => now + 7 * DAY_MS],
  [/出行当天结束前/, (end) => end - 2 * DAY_MS], // the tour lasts three days
  [/未验票的.*可以退票|可在订单中申请退款/, (end) => end],
]
const SUSPENDED = /已被平台停用/

/** A merchant with an activity and a tour, and three buyers. */
function openMarket(server: TestServer) {
  const { context, user } = server
  const { db } = context
  const [merchant, ...buyers] = [user(), user(), user(), user()].map(({ id }) => id)

  // `over` is empty for new content (id 0). Otherwise it holds the client_id stored at that
  // moment, so it has to be read again for each save.
  const saveOver = (id: number): Save => ({
    id,
    version: randomUUID(),
    over: id ? [db.value<string>('SELECT client_id FROM content WHERE id = ?', id)!] : [],
    knows: false,
    pickSent: (facts) => ({ ...facts }),
    contentHash: randomUUID(),
  })
  // `readNotices` recognises notices about the activity by the title 茶会, so change both together,
  // and keep the word out of the tour's name.
  const saveParty = (id: number, start: number, statusId: number): number => {
    const time = (ms: number): string => timeText(ms).slice(0, 16)
    const form: ActivityForm = {
      ...{ statusId, title: '茶会', content: '', imgs: '', categoryId: 0, tagNames: '', deadline: '' },
      ...{
        startTime: time(start),
        endTime: time(start + 2 * HOUR_MS),
        location: '',
        locationName: '水岸茶室',
      },
      ...{ locationLat: undefined, locationLng: undefined, exhibitionId: 0 },
      ...{ maxPeople: PLACES, feeType: 1, feeAmount: PRICE },
    }
    return saveActivity(context, merchant, saveOver(id), form)
  }
  const saveTour = (id: number, start: number): number => {
    const startAt = Date.parse(`${timeText(start).slice(0, 10)}T00:00:00+08:00`)
    // This is the start of the third and last day, not its end. A tour from the 10th has `endAt`
    // at 00:00 on the 12th and is over at 00:00 on the 13th, which is why `endOf` adds a day. Two
    // days less than that is the end of the 10th, the day of departure, as `PROMISES` has it.
    const endAt = startAt + 2 * DAY_MS
    const dates = [startAt, endAt].map((day) => timeText(day).slice(0, 10)).join('至')
    const facts = { maxnum: PLACES, addnum: 1, feein: '', feenotin: '', groupchuxingtime: dates }
    const saved = saveProduct(context, merchant, KIND.groupTour, saveOver(id), {
      ...{ isSubmitted: true, name: '柏林七日', info: '', imgs: '', countryId: 0, startAt, endAt },
      specs: [{ name: '上海', item: '双床房', yuan: PRICE, stock: PLACES + 1 }],
      facts: facts as never,
    })
    approveProduct(context, saved.id)
    return saved.id
  }
  const party = saveParty(0, context.now() + 4 * DAY_MS, ACTIVITY_STATE.public)
  const tour = saveTour(0, context.now() + 6 * DAY_MS)
  const join = (buyer: number): string =>
    signUp(context, buyer, party, { quantity: 1, people: [GUEST], shownStart: '' })
  const order = (buyer: number) =>
    createOrder(context, buyer, {
      ...{ productId: tour, skuId: db.value('SELECT id FROM skus WHERE content_id = ?', tour)! },
      ...{ people: 1, travelers: [TRAVELER], booker: BOOKER, shownDates: '' },
    })
  for (const buyer of buyers.slice(1)) {
    join(buyer)
    payOrder(context, order(buyer).orderId)
  }
  const orders = (): OrderRow[] =>
    db.all<OrderRow>('SELECT * FROM orders WHERE content_id IN(?, ?)', party, tour)
  return { ...server, db, merchant, buyers, party, tour, orders, join, order, saveParty, saveTour }
}

type Market = ReturnType<typeof openMarket>

/**
 * What one step has drawn. `act` hands it to `ACTORS`, so that the check for suspension concerns
 * the same person as the action.
 */
type Choice = { buyer: number; ticket: OrderRow; order: OrderRow }

/** Who acts: suspended users can't. The others are the operator and the clock. */
const ACTORS: [RegExp, (market: Market, choice: Choice) => number][] = [
  [/^(sign up|order the tour)/, (_, { buyer }) => buyer],
  [/^return/, (_, { ticket }) => ticket.buyer_id],
  [/^(cancel|ask)/, (_, { order }) => order.buyer_id],
  [/activity|time|tour$|grant|refuse|check in|block/, ({ merchant }) => merchant],
]

/** Runs one random action. Many are refused, as in real life. Two of them are listed twice, to be more frequent. */
async function act(market: Market, random: (below: number) => number): Promise<string> {
  // The order and number of draws below decide what a seed plays. An additional call of `random`
  // shifts all later ones, and known seeds then lead to other walks.
  const { context, clock, db, merchant, buyers, party, tour, saveParty, saveTour } = market
  const buyer = buyers[random(buyers.length)]
  const someOrder = (kind: OrderRow['kind']): OrderRow => {
    const orders = market.orders().filter((one) => one.kind === kind)
    // For an empty list, `random(1)` gives 0, and the placeholder with id 0 is used. The step
    // still takes one draw.
    return orders[random(orders.length || 1)] ?? { id: 0, no: '0', buyer_id: buyer }
  }
  const ticket = someOrder('signup')
  const order = someOrder('product')
  // 1 to 96 hours ahead, so a new start of the activity may lie on either side of the six hours
  // from which `announceMove` clears check-ins.
  const later = clock.now + (1 + random(96)) * HOUR_MS
  // Suspended users of earlier walks are still in the database, hence the filter.
  const suspended = db
    .column('SELECT id FROM users WHERE suspended IS NOT NULL')
    .filter((id) => [merchant, ...buyers].includes(id))
  const blocked = db.column('SELECT id FROM marks WHERE user_id = ?', merchant)

  // Only the drawn action is run, but `random(8)` at the end is drawn in each step. Deletions are
  // offered in one of eight steps, as 2 of then 25 names: 1/8 × 2/25 makes 1% per step, so that
  // most walks keep their activity and tour.
  const actions: Record<string, () => unknown> = {
    'sign up': () => market.join(buyer),
    'return a ticket': () => refundTicket(context, ticket.buyer_id, ticket.no),
    'check in': () => checkInTicket(context, merchant, ticket.no),
    'order the tour': () => market.order(buyer),
    'cancel the order': () => cancelOrder(context, order.buyer_id, order.id),
    'pay it': () => payOrder(context, order.id),
    'pay one more': () => payOrder(context, order.id),
    'ask for a refund': () => askRefund(context, order.buyer_id, order.id),
    'grant it': () => answerRefund(context, merchant, order.id, 'grantRefund'),
    'refuse it': () => answerRefund(context, merchant, order.id, 'refuseRefund'),
    'take the activity offline': () => takeOffline(context, merchant, party),
    'try another time offline': () => saveParty(party, later, ACTIVITY_STATE.draft),
    'publish another time': () => saveParty(party, later, ACTIVITY_STATE.public),
    'publish the activity again': () =>
      saveParty(party, db.value('SELECT start_at FROM content WHERE id = ?', party)!, ACTIVITY_STATE.public),
    'change the dates of the tour': () => {
      takeProductOffline(context, merchant, tour)
      // 49 to 144 hours ahead. `saveTour` goes back to midnight, by less than 24 hours, so the
      // departure stays more than 25 hours away.
      saveTour(tour, later + 2 * DAY_MS)
    },
    'suspend the merchant': () => suspendUser(context, merchant),
    'suspend a buyer': () => suspendUser(context, buyer),
    'restore somebody': () => suspended.length && restoreUser(context, suspended[random(suspended.length)]),
    'restore somebody else': () =>
      suspended.length && restoreUser(context, suspended[random(suspended.length)]),
    'block a buyer': () => block(context, merchant, buyer),
    'unblock somebody': () => blocked.length && unblock(context, merchant, blocked[random(blocked.length)]),
    'let hours pass': () => (clock.now += random(30) * HOUR_MS),
    'let days pass': () => (clock.now += random(3) * DAY_MS),
    ...(random(8) === 0 && {
      'delete the activity': () => deleteActivity(context, merchant, party),
      'delete the tour': () => deleteProduct(context, merchant, tour),
    }),
  }
  const names = Object.keys(actions)
  const name = names[random(names.length)]
  const actor = ACTORS.find(([names]) => names.test(name))?.[1](market, { buyer, ticket, order })
  // Operator and clock match no pattern, and 0 stands for them, which is no user's id. The
  // services are called without a request, so suspended users have to be kept out here.
  if (suspended.includes(actor ?? 0)) return `(${name}: suspended)`
  try {
    await actions[name]()
  } catch (error) {
    // A refusal is a valid outcome, logged in brackets. Any other error is a failure of the
    // services and ends the test.
    if (!(error instanceof ApiError)) throw error
    return `(${name}: ${error.message})`
  }
  // Due orders are processed before the checks, since the clock may have passed a deadline.
  // Refused steps don't need it: they haven't moved the clock.
  processDueOrders(context)
  return name
}

class Undone extends Error {}

/** Whether the action would succeed. It is undone. */
function isPossible({ db }: Market, action: () => void): boolean {
  // `Undone` is thrown after the action has succeeded, to make the transaction roll back. It must
  // not extend `ApiError`, or success couldn't be told from a refusal.
  try {
    db.transaction(() => {
      action()
      throw new Undone()
    })
  } catch (error) {
    if (error instanceof Undone) return true
    if (error instanceof ApiError) return false
    throw error
  }
  return false
}

interface Memory {
  /** Id of the last notice that was read. */
  noticeId: number
  /** Until when orders can be refunded, as their buyers were told. */
  promises: Map<number, number>
  /** Orders that can be refunded while the merchant is suspended. */
  suspended: Set<number>
  /**
   * Product orders once seen as paid. Ids are never removed, so a cancellation many steps later
   * still counts as a fault.
   */
  paid: Set<number>
  /** What each ticket in the wallets shows. */
  tickets: Map<string, string>
}

/**
 * Nothing to refund here: not paid yet, paid back already, or a request is waiting for its answer.
 */
const SETTLED = ['unpaid', 'refunded', 'refunding']

/**
 * For tickets, the end that guests know counts: dates tried out offline don't move it.
 */
const endOf = ({ db, party }: Market, { kind, returns_at }: OrderRow): number =>
  kind === 'product'
    ? returns_at! + DAY_MS
    : knownEvent(db.get<ContentRow>('SELECT * FROM content WHERE id = ?', party)!).end_at!

/** Reads the notices of the last step. Returns the users who were told something about the activity. */
function readNotices(market: Market, memory: Memory): Set<number> {
  const { db, clock, orders } = market
  const notices = db.all<{ id: number; user_id: number; content: string; link: string }>(
    'SELECT id, user_id, content, link FROM notices WHERE id > ? ORDER BY id',
    memory.noticeId,
  )
  const told = new Set<number>()
  for (const { id, user_id, content, link } of notices) {
    memory.noticeId = id
    const isParty = content.includes('茶会')
    if (isParty) told.add(user_id)
    for (const order of orders()) {
      // A notice about the activity concerns all tickets of its reader; one about the tour only
      // the order it links to. With `?orderId=` in front, order 2 doesn't match a link to order
      // 12.
      const isMeant = isParty
        ? order.kind === 'signup' && order.buyer_id === user_id
        : link.endsWith(`?orderId=${order.id}`)
      // The order of `PROMISES` matters: 结束后一周内 also contains 一周内, which would count the week from
      // now instead of from the end.
      const promise = isMeant && PROMISES.find(([words]) => words.test(content))
      if (!promise) continue
      // A later promise replaces the earlier one, even if it ends sooner. A notice without a
      // promise leaves it in force.
      if (SUSPENDED.test(content)) memory.suspended.add(order.id)
      else memory.promises.set(order.id, promise[1](endOf(market, order), clock.now))
    }
  }
  return told
}

/** What is wrong after a step, as sentences. */
function faultsOf(market: Market, memory: Memory): string[] {
  const { context, clock, db, party, tour, merchant, buyers } = market
  const faults: string[] = []
  // Must come before the checks, so that promises made in this very step are tested, too.
  const told = readNotices(market, memory)
  if (!db.value('SELECT suspended IS NOT NULL FROM users WHERE id = ?', merchant)) memory.suspended.clear()

  for (const order of market.orders()) {
    const { id, kind, status, buyer_id, no, used_at, refused_at } = order
    if (kind === 'product' && ['open', 'refunding', 'done'].includes(status)) memory.paid.add(id)
    if (status === 'cancelled' && memory.paid.has(id)) faults.push(`the paid order ${id} is cancelled`)

    const refund = (): void =>
      kind === 'signup' ? refundTicket(context, buyer_id, no) : askRefund(context, buyer_id, id)
    const isUsed = used_at !== null && status !== 'cancelled'
    // A refusal after the end releases the merchant from the promise, an earlier one doesn't: if
    // the tour is over at 00:00 on the 13th, a refusal on the 11th leaves the buyer's claim
    // intact.
    const isFinal = isUsed || (refused_at ?? 0) >= endOf(market, order)
    const isPromised = memory.suspended.has(id) || (memory.promises.get(id) ?? 0) > clock.now
    // Cancelled tickets stay in the check, as their buyers may have been promised money. Cancelled
    // tour orders don't: they should never have been paid, which is checked above.
    const isCancelled = kind === 'product' && status === 'cancelled'
    const canRefund = !SETTLED.includes(status) && !isCancelled && isPossible(market, refund)
    if (isPromised && !isFinal && !SETTLED.includes(status) && !isCancelled && !canRefund)
      faults.push(
        `the buyer of order ${id} (${kind}) was told about a refund, and can't have it:`,
        ...db.column<string>('SELECT content FROM notices WHERE user_id = ? ORDER BY id', buyer_id),
      )
    if (isUsed && canRefund) faults.push(`the used ticket ${id} can be returned`)
  }

  const isAway = (buyer: number): boolean =>
    db.value('SELECT suspended IS NOT NULL FROM users WHERE id = ?', buyer) === 1
  for (const buyer of buyers)
    for (const ticket of listTickets(context, buyer, '', { page: 1, size: 50, offset: 0 }).list) {
      const shown = ticket.deleted ? '已取消' : ticket.startTime
      const before = memory.tickets.get(ticket.id) ?? shown
      // Changes matter only to those who could still go: the ticket is open, the event isn't over,
      // and the buyer isn't suspended.
      const isUsable = ticket.status === TICKET_STATE.open && ticket.endAt! > clock.now && !isAway(buyer)
      if (isUsable && shown !== before && !told.has(buyer))
        faults.push(`ticket ${ticket.id} changed from "${before}" to "${shown}" without a word`)
      // Stored even if the change wasn't reported, so that each one is judged only in the step in
      // which it happens.
      memory.tickets.set(ticket.id, shown)
    }

  const heldAt = (contentId: number, condition: string): number =>
    db.value(`SELECT ifnull(sum(qty), 0) FROM orders o WHERE content_id = ? AND ${condition}`, contentId)!
  if (heldAt(party, "status = 'open'") > PLACES) faults.push('a place at the activity is sold twice')
  // Orders keep their own `leaves_at` when the tour gets new dates, so only those for the present
  // departure share its seats. Unpaid orders hold a seat, too.
  const onTour =
    "status NOT IN('cancelled', 'refunded') AND leaves_at = (SELECT start_at FROM content WHERE id = o.content_id)"
  if (heldAt(tour, onTour) > PLACES + 1) faults.push('a seat of the tour is sold twice')
  for (const id of [party, tour]) {
    const sold = db.value('SELECT sold FROM content WHERE id = ?', id)
    // Unlike seats, `sold` leaves out unpaid orders: two paid and one unpaid make three seats
    // taken, but two sold.
    if (sold !== heldAt(id, "status IN('open', 'done', 'refunding')")) faults.push(`wrong figure at ${id}`)
  }
  return faults
}

const lastNotice = ({ context }: TestServer): number =>
  context.db.value('SELECT ifnull(max(id), 0) FROM notices')!

test('in any order of events, places add up, and buyers can have what notices have promised', async () => {
  const server = await startServer()
  for (let seed = FIRST_SEED + 1; seed <= FIRST_SEED + RUNS; seed++) {
    let state = seed * 7919
    // A Lehmer generator, giving 0 to `below` - 1. Products stay near 10^14, which a number holds
    // exactly. Seed 1 starts with 7919 × 48271 = 382258049, and that modulo 3 is 2: the third
    // buyer. A state of 0 would stay 0, so seeds start at 1.
    const random = (below: number): number => (state = (state * 48_271) % 2_147_483_647) % below
    const market = openMarket(server)
    // Created after `openMarket`, so that notices of the setup and of earlier walks are skipped.
    const memory: Memory = {
      ...{ noticeId: lastNotice(server), suspended: new Set() },
      ...{ promises: new Map(), paid: new Set(), tickets: new Map() },
    }
    const log: string[] = []
    for (let step = 0; step < STEPS_PER_RUN; step++) {
      log.push(await act(market, random))
      const faults = faultsOf(market, memory)
      if (faults.length) expect.fail([`seed ${seed}`, ...faults, ...log].join('\n'))
    }
  }
}, 600_000)

/*
 * Tests the rules that the operator commands share, using the approval, order and moderation
 * tables merged into one. Commands run directly with a command context, and the tests compare
 * their errors or returned text with what the database and the users' notices then hold. The first
 * tests loop over the whole table, so a command added to one of the three is covered without
 * further work. Later ones go through order states, confirmation and product review.
 */
import { expect, test } from 'vitest'
import { DAY_MS } from '#shared/durations'
import { PRODUCT_STATE } from '#shared/states'
import type { Context } from '../context'
import { addContent } from '../db/seed/insert'
import { KIND } from '../services/content/kinds'
import { orderNumber } from '../services/orders/number'
import { applyTransition, type OrderRow, type OrderStatus } from '../services/orders/transitions'
import { commandContext, startServer } from '../testing'
import { type Commands, UsageError } from './command'
import { moderation } from './moderation'
import { orders } from './orders'
import { approvals } from './approvals'

const commands: Commands = { ...approvals, ...orders, ...moderation }

/**
 * Being async, this turns errors that listing commands throw directly into rejections.
 */
const run = async (context: Context, name: string, ...args: string[]) =>
  commands[name].run(commandContext(context), args)

test('a command with a second record number changes nothing and names the extra argument', async () => {
  const { context, user } = await startServer()
  const add = () => String(addContent(context, { kind: KIND.picturePost, user_id: user().id }))
  const [one, other] = [add(), add()]
  const count = () => context.db.value('SELECT count(*) FROM content WHERE deleted_at IS NULL')

  for (const name of Object.keys(commands)) {
    // Commands with an empty usage take no argument, so one number is already too many; the others
    // get a valid first number and a surplus second.
    const args = commands[name].usage ? [one, other] : [other]
    await expect(run(context, name, ...args), name).rejects.toThrow(`"${other}" is one argument too many`)
  }
  expect(count()).toBe(2)
  // The counterpart: a second argument in words is a reason, so the removal goes through.
  await run(context, 'remove', one, '诈骗')
  expect(count()).toBe(1)
})

test('a command reports a missing, malformed or unknown record number', async () => {
  const { context } = await startServer()
  // A non-empty usage marks the commands that need a record number.
  for (const name of Object.keys(commands).filter((name) => commands[name].usage)) {
    await expect(run(context, name), name).rejects.toThrow(UsageError)
    await expect(run(context, name, 'x1'), name).rejects.toThrow('"x1" is not a number')
    // Some commands name the unknown number, while others reply that the order does not exist.
    await expect(run(context, name, '99999'), name).rejects.toThrow(/99999|订单不存在/)
  }
})

test('an order for a tour can be finished after its last day, one for a visa at any time', async () => {
  const { context, clock, user } = await startServer()
  const seller = user()
  const orderOf = (row: object): string => {
    // `row` is spread last, so its `kind` replaces the group tour.
    const content = addContent(context, { kind: KIND.groupTour, user_id: seller.id, ...row })
    const facts = { no: orderNumber(), kind: 'product', buyer_id: user().id, seller_id: seller.id }
    const columns = { ...facts, content_id: content, qty: 1, unit: 1, total: 1, people: [], contact: {} }
    const id = context.db.insert('orders', { ...columns, status: 'unpaid', created_at: clock.now })
    // Paying through the real transition brings the order from unpaid to open, the state in which
    // it can be finished.
    applyTransition(context, id, 'pay')
    return 'start_at' in row ? String(id) : facts.no // commands accept both numbers
  }
  const tour = orderOf({ start_at: clock.now + DAY_MS, end_at: clock.now + 3 * DAY_MS })
  // Without an `end_at`, the day of departure is also the last day.
  const dayTrip = orderOf({ start_at: clock.now + 3 * DAY_MS })
  const visa = orderOf({ kind: KIND.visa })

  // A visa has no dates, so its order can be finished at once.
  await run(context, 'finish', visa)
  clock.now += 3 * DAY_MS // on the last day of both
  for (const id of [tour, dayTrip])
    await expect(run(context, 'finish', id)).rejects.toThrow(`the tour of order ${id} is not over yet`)
  // One more day puts the clock at day 4, past the last day of both tours, which was day 3.
  clock.now += DAY_MS
  for (const id of [tour, dayTrip]) await run(context, 'finish', id)
  // A single distinct status proves that all three orders are done.
  expect(context.db.column('SELECT DISTINCT status FROM orders')).toEqual(['done'])
})

const STATUSES: OrderStatus[] = ['unpaid', 'open', 'done', 'cancelled', 'refunding', 'refunded']

// Each row lists the states in which a command must work; in the remaining ones it must fail and
// leave the order alone. Two commands and six states make twelve orders per kind.
test.each<{ kind: OrderRow['kind']; pay: OrderStatus[]; refund: OrderStatus[] }>([
  { kind: 'product', pay: ['unpaid'], refund: ['open', 'done', 'refunding'] },
  { kind: 'booth', pay: [], refund: [] },
  { kind: 'ticket', pay: [], refund: ['open', 'cancelled'] },
  { kind: 'signup', pay: [], refund: ['open', 'cancelled'] },
])('the operator can mark a $kind as paid if it is $pay, and refund it if it is $refund', async (row) => {
  const { context, user } = await startServer()
  const [seller_id, buyer_id] = [user().id, user().id]
  const content_id = addContent(context, { kind: KIND.visa, user_id: seller_id })
  const order = { kind: row.kind, buyer_id, seller_id, content_id, qty: 1, created_at: 0 }
  for (const [command, result] of [
    ['pay', 'open'],
    ['refund', 'refunded'],
  ] as const)
    for (const status of STATUSES) {
      // A fresh order for each attempt keeps an earlier command from affecting the next.
      const id = context.db.insert('orders', { ...order, no: orderNumber(), status })
      // Success and refusal both become a boolean, so that one comparison covers the two outcomes.
      const isDone = await run(context, command, String(id)).then(
        () => true,
        () => false,
      )
      const canRun = row[command].includes(status)
      const after = context.db.value('SELECT status FROM orders WHERE id = ?', id)
      // Command and status are included so that a failure shows which case broke. Paying a
      // finished product order, for example, must give ['pay', 'done', false, 'done'].
      expect([command, status, isDone, after]).toEqual([command, status, canRun, canRun ? result : status])
    }
})

test('a command says what it is about, and changes nothing unless the operator confirms', async () => {
  const { context, user } = await startServer()
  const [seller, buyer_id] = [user({ nickname: '林小舟' }), user().id]
  // The line break in the title must show up escaped in the question, which thus stays on one
  // line.
  const content = { kind: KIND.groupTour, user_id: seller.id, title: '法兰克福\n团' }
  const content_id = addContent(context, content)
  const order = { no: orderNumber(), kind: 'product', buyer_id, seller_id: seller.id, content_id, qty: 2 }
  context.db.insert('orders', { ...order, total: 960_000, status: 'open', created_at: 0 })

  // Throws the question itself, so the test can read what the operator would have been asked.
  const refuse = (change: string) => {
    throw new Error(change)
  }
  const remove = (confirm: (change: string) => void) =>
    commands.remove.run({ ...commandContext(context), confirm }, [String(content_id), '诈骗'])
  // The total of 960,000 is stored in hundredths of a yuan and shown as 9600.
  const change = 'tour 1 "法兰克福\\n团" by "林小舟" (1), 2 booked for 9600 yuan, because: 诈骗'
  await expect(remove(refuse)).rejects.toThrow(change)
  // The seller must hear nothing of a removal that the operator refused.
  expect((await seller.get('/open/message/system')).data).toEqual([])
  expect(await remove(() => {})).toBe(change)
  expect((await seller.get('/open/message/system')).data).toHaveLength(1)
})

test('a product can be approved if it has not changed since the operator listed it', async () => {
  const { context, user } = await startServer()
  const seller = user()
  const row = { kind: KIND.visa, user_id: seller.id, title: '签证', status: PRODUCT_STATE.inReview }
  const id = String(addContent(context, row))
  context.db.insert('skus', { content_id: id, name: '标准', price: 100, stock: 1 })
  const approve = () => run(context, 'approve', id)

  await expect(approve()).rejects.toThrow('list and read it again')
  await run(context, 'products')
  // Withdrawing and submitting leaves the product in review as before, yet the earlier listing no
  // longer counts. Checking the status alone would miss this.
  for (const step of ['withdraw', 'submit'])
    expect(await seller.post(`/open/qiyehao/products/${step}`, { productId: id })).toMatchObject({ code: 0 })
  await expect(approve()).rejects.toThrow('list and read it again')
  await run(context, 'products')
  await approve()
  expect(context.db.value('SELECT status FROM content')).toBe(PRODUCT_STATE.public)
})

test('the verifications of a user are listed by id and by phone number', async () => {
  const { context, user } = await startServer()
  const phone = '13911110002'
  const { id } = user({ phone })
  const application = { user_id: id, kind: 'qy', status: 2, data: { companyName: '一苇会展' }, created_at: 1 }
  context.db.insert('applications', application)
  // Both arguments are plain digits, so the command has to tell an id from a phone number itself.
  for (const name of [String(id), phone])
    expect(await run(context, 'verification of', name)).toMatchObject([{ userId: id, status: 'verified' }])
})

import { join } from 'node:path'
import { Database } from './db/database'
import { Refusal } from './http/reply'
import { reviewApplication, waitingApplications } from './services/accounts/applications'
import { leaveFrame } from './services/frames'
import { openOrders, takeStep, type StepContext } from './services/orders/steps'
import { openReports } from './services/reports'
import { reviewProduct, waitingProducts } from './services/products/publishing'
import { ownSecret } from './services/secrets'
import { settings } from './settings'

/** What no screen decides: `npm run admin -- approve 12`. The server may run meanwhile. */
const args = process.argv.slice(2)
const numberAt = args.findIndex((arg) => /^\d+$/.test(arg))
const [action, id, reason] =
  numberAt < 0
    ? [args.join(' '), undefined, undefined]
    : [args.slice(0, numberAt).join(' '), Number(args[numberAt]), args[numberAt + 1]]

const db = new Database(join(settings.dataDir, 'baizhou.sqlite'))
const context: StepContext = {
  db,
  now: Date.now,
  notify: (userId, frame) => leaveFrame(context, userId, frame),
}

const home = (): string => settings.publicUrl || `http://localhost:${settings.port}`

/** A number alone is a product's, or an order's. */
const actions: Record<string, (id: number) => void> = {
  approve: (id) => reviewProduct(context, id),
  reject: (id) => reviewProduct(context, id, reason || '请修改后重新提交审核'),
  'approve verification': (id) => reviewApplication(context, id),
  'reject verification': (id) => reviewApplication(context, id, reason || '请核对信息后重新提交认证'),
  pay: (id) => takeStep(context, id, 'pay'),
  finish: (id) => takeStep(context, id, 'finish'),
  /** For a merchant who no longer answers. */
  refund: (id) => takeStep(context, id, 'grantRefund'),
}

/** What waits for them, with its numbers, and what users have reported. */
const lists: Record<string, () => object[]> = {
  products: () => waitingProducts(context),
  orders: () => openOrders(context),
  reports: () => openReports(context, home()),
  /** Their documents open by these addresses for ten minutes. */
  verification: () => waitingApplications({ ...context, secret: ownSecret(db) }, home()),
}

const act = actions[action]
const list = lists[action]
try {
  if (act && id !== undefined) {
    act(id)
    console.log(`${action} ${id}: done`)
  } else if (list) {
    const waiting = list()
    console.log(waiting.length ? waiting : 'Nothing waits.')
  } else {
    const names = Object.keys(actions).map((name) => `${name} 12${name.startsWith('reject') ? ' "why"' : ''}`)
    console.error([...Object.keys(lists), ...names].map((name) => `npm run admin -- ${name}`).join('\n'))
    process.exitCode = 2
  }
} catch (error) {
  if (!(error instanceof Refusal)) throw error
  console.error(error.message)
  process.exitCode = 1
}

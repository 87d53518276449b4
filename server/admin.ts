import { join } from 'node:path'
import { Database } from './db/database'
import { leaveFrame } from './services/frames'
import { moveOrder, type StepContext } from './services/orders/steps'
import { reviewProduct } from './services/products/publishing'
import { settings } from './settings'

/** What no screen decides: `npm run admin -- approve 12`. The server may run meanwhile. */
const [action, id = '', reason = ''] = process.argv.slice(2)
const db = new Database(join(settings.dataDir, 'baizhou.sqlite'))
const context: StepContext = {
  db,
  now: Date.now,
  notify: (userId, frame) => leaveFrame(context, userId, frame),
}

const actions: Record<string, (id: number) => void> = {
  approve: (id) => reviewProduct(context, id),
  reject: (id) => reviewProduct(context, id, reason || '请修改后重新提交审核'),
  pay: (id) => moveOrder(context, id, 'pay'),
  finish: (id) => moveOrder(context, id, 'finish'),
}

const act = actions[action ?? '']
if (act && /^\d+$/.test(id)) {
  act(Number(id))
  console.log(`${action} ${id}: done`)
} else {
  console.error(
    'npm run admin -- approve 12\nnpm run admin -- reject 12 "why"\nnpm run admin -- pay 12\nnpm run admin -- finish 12',
  )
  process.exitCode = 2
}

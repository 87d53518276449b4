import { join } from 'node:path'
import { Database } from './db/database'
import { reviewProduct } from './services/products/publishing'
import { settings } from './settings'

/** What no screen decides: `npm run admin -- approve 12`. The server may run meanwhile. */
const [action, id = '', reason = ''] = process.argv.slice(2)
const context = { db: new Database(join(settings.dataDir, 'baizhou.sqlite')), now: Date.now }

const actions: Record<string, (id: number) => void> = {
  approve: (id) => reviewProduct(context, id),
  reject: (id) => reviewProduct(context, id, reason || '请修改后重新提交审核'),
}

const act = actions[action ?? '']
if (act && /^\d+$/.test(id)) {
  act(Number(id))
  console.log(`${action} ${id}: done`)
} else {
  console.error('npm run admin -- approve 12\nnpm run admin -- reject 12 "why"')
  process.exitCode = 2
}

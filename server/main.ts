import { buildApp } from './app'
import { settings } from './settings'

const { app } = await buildApp({ dataDir: settings.dataDir })
const address = await app.listen({ port: settings.port, host: settings.host })
console.log(`柏舟集: ${address}`)

/*
 * Reuses the main Playwright config, but starts no web server and records no traces.
 */
import config from './playwright.config'
export default { ...config, webServer: undefined, outputDir: '/tmp/upd/results', use: { ...config.use, trace: 'off' } }

import data from '@mdn/browser-compat-data' with { type: 'json' }

/** The oldest supported browsers, which README.md and index.html also name. */
const OLDEST_BROWSERS = { safari_ios: 16.4, chrome_android: 111, firefox: 125 }

const isTooNew = ({ __compat: { support } }) =>
  Object.entries(OLDEST_BROWSERS).some(([browser, oldest]) => {
    const [{ version_added: since, flags }] = [support[browser]].flat()
    return flags || !(parseFloat(String(since).replace('≤', '')) <= oldest)
  })

const message = 'Some of the browsers that README.md names lack it.'
const interfaces = Object.entries(data.api)

/** Classes that the linter forbids because some supported browsers lack them, such as `CloseWatcher`. */
export const newGlobals = interfaces
  .filter(([, members]) => members.__compat && isTooNew(members))
  .map(([name]) => ({ name, message }))

/** Static members that some supported browsers lack, such as `URL.canParse`. */
export const newStaticMembers = interfaces.flatMap(([object, members]) =>
  Object.entries(members)
    .filter(([name, member]) => name.endsWith('_static') && isTooNew(member))
    .map(([name]) => ({ object, property: name.replace('_static', ''), message })),
)

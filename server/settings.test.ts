/*
 * Checks how environment variables become settings: which values are refused, how valid ones are
 * normalised, and which misspelled names are reported. Settings are read once, while their module
 * loads, so each case stubs variables and imports the module afresh through `loadSettings`.
 */
import { expect, test, vi } from 'vitest'

/** Loads the settings anew. An invalid one throws here instead of ending the process. */
async function loadSettings(env: Record<string, string>) {
  for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value)
  // `refuse` prints its message just before it exits, so the last `console.error` call holds the
  // text to throw. Throwing also stops the module from loading on, as a real exit would.
  vi.spyOn(process, 'exit').mockImplementation(() => {
    throw new Error(vi.mocked(console.error).mock.lastCall![0])
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Without this, a later case would get the cached module with the settings of an earlier one.
  vi.resetModules()
  try {
    return (await import('./settings')).settings
  } finally {
    vi.unstubAllEnvs()
    vi.restoreAllMocks()
  }
}

test.each([
  ['PUBLIC_URL', 'bozhou.test'],
  ['PUBLIC_URL', 'https://'],
  ['SPARE_DISK_MB', '1GB'],
  ['PORT', '80800'],
  ['PORT', '-1'],
  ['DEMO_DATA', 'no'],
  ['APP_ORIGIN', 'https://app.example/start'],
  ['TRUSTED_PROXIES', '10.0.0.2, proxy'],
  ['TRUSTED_PROXIES', '10.0.0.0/33'],
])('%s=%s is refused with a message that names it', async (name, value) => {
  await expect(loadSettings({ [name]: value })).rejects.toThrow(`${name}=${value} can't be right`)
})

test('valid settings are accepted, and a trailing slash is removed from addresses', async () => {
  const settings = await loadSettings({
    PUBLIC_URL: 'https://app.example/',
    APP_ORIGIN: 'capacitor://localhost',
    TRUSTED_PROXIES: '10.0.0.2, fd00::/8',
    PAY_WITHIN_HOURS: '0.5',
    DEMO_DATA: '',
  })
  // An empty DEMO_DATA counts as unset, so its default "1" applies and gives true.
  expect(settings).toMatchObject({
    publicUrl: 'https://app.example',
    appOrigin: 'capacitor://localhost',
    trustedProxies: ['loopback', '10.0.0.2', 'fd00::/8'],
    payWithinHours: 0.5,
    demoData: true,
  })
})

test('a misspelled setting is pointed out, unless the right one is set, too', async () => {
  const found = async (env: Record<string, string>) => {
    await loadSettings(env)
    // No reset has happened since `loadSettings`, so this import returns the same module instance,
    // evaluated with the stubbed variables.
    return (await import('./settings')).misspelledSettings
  }
  expect(await found({ DEMODATA: '0', OPERATER_NAME: '甲', MESSAGES_KEY: 'x', HOME: '/' })).toEqual([
    { name: 'DEMODATA', meant: 'DEMO_DATA' },
    { name: 'OPERATER_NAME', meant: 'OPERATOR_NAME' },
  ])
  expect(await found({ MAPS_KEY: 'x', MAP_KEY: 'y' })).toEqual([])
})

/** Address of the platform layer's test pages, one port above the app. */
export const fixtureURL = `http://localhost:${Number(process.env.E2E_PORT ?? 4180) + 1}`

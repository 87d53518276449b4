/** Where the test pages of the platform layer are served: beside the app, one port higher. */
export const fixtureURL = `http://localhost:${Number(process.env.E2E_PORT ?? 4180) + 1}`

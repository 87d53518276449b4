// Uses only Node's own modules, since packages may not be installed yet.
import { existsSync, readFileSync } from 'node:fs'

/** True if a marker file says that its step, such as a build, was done with the same input. */
export const hasContent = (name, value) => existsSync(name) && readFileSync(name, 'utf8') === value

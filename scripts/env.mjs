// For commands that run a program of the server by itself: `node --import ./scripts/env.mjs …`
import { settings } from './setup.mjs'

Object.assign(process.env, settings())

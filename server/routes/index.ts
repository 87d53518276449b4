import type { Routes } from '../context'
import { appRoutes } from './app'
import { authRoutes } from './auth'
import { mineRoutes } from './mine'

export const routes: Routes[] = [appRoutes, authRoutes, mineRoutes]

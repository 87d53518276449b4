import type { Routes } from '../context'
import { appRoutes } from './app'
import { authRoutes } from './auth'
import { fileRoutes } from './file'
import { mineRoutes } from './mine'

export const routes: Routes[] = [appRoutes, authRoutes, fileRoutes, mineRoutes]

import { openReports } from '../services/reports'
import { type Commands, list } from './command'

/** What users have reported. */
export const reports: Commands = {
  reports: list((desk) => openReports(desk, desk.home)),
}

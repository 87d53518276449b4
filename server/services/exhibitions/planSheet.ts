/*
 * Writes planned exhibitions to an Excel sheet. `COLUMNS` describes each column once, and
 * `planSheet` derives the heading, the cells and the widths from it, so that they can't get out of
 * step. The caller supplies the time format, as the sheet itself knows nothing of the user's time
 * zone.
 */
import writeExcelFile from 'write-excel-file/node'
import { parseTime } from '../../time'
import type { PlannedExhibition } from './plans'

interface Column {
  title: string
  /** Width in characters. */
  width: number
  /**
   * Must return a string, because each cell is written with the type `String`.
   */
  text: (plan: PlannedExhibition, formatTime: FormatTime) => string
}

/** Formats a time in the user's time zone. */
type FormatTime = (ms: number) => string

/**
 * The order of the entries is the order of the columns in the sheet.
 */
const COLUMNS: Column[] = [
  { title: '展会名称', width: 36, text: ({ name }) => name },
  { title: '展会时间', width: 26, text: ({ showtime }) => showtime },
  { title: '城市', width: 12, text: ({ cityName }) => cityName },
  { title: '场馆', width: 22, text: ({ place }) => place },
  { title: '地址', width: 36, text: ({ addr }) => addr },
  { title: '类别', width: 20, text: ({ keyword }) => keyword.replace(',', ' / ') },
  { title: '加入计划', width: 18, text: ({ addtime }, formatTime) => formatTime(parseTime(addtime)!) },
]

/** Excel file with a row for each exhibition. All cells are texts, which prevents formula injection. */
export function planSheet(plans: PlannedExhibition[], formatTime: FormatTime): Promise<Buffer> {
  const head = COLUMNS.map(({ title }) => ({
    value: title,
    type: String,
    fontWeight: 'bold' as const,
    backgroundColor: '#EBF1FF',
  }))
  const lines = plans.map((plan) =>
    COLUMNS.map(({ text }) => ({ value: text(plan, formatTime), type: String, wrap: true })),
  )
  const columns = COLUMNS.map(({ width }) => ({ width }))
  // The heading is the first row and stays in view when the user scrolls. Without plans, the sheet
  // has this row only.
  return writeExcelFile([head, ...lines], { columns, sheet: '展会计划', stickyRowsCount: 1 }).toBuffer()
}

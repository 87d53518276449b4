/**
 * "3月5日-8日", "3月30日-4月2日", or "3月5日" for one day. Dates are "YYYY-MM-DD". The year is shown if it isn't that of
 * `today`, and for past days, since the next edition often has similar ones: "2027年3月5日-8日".
 */
export function daysText(start: string, end: string, today: string): string {
  if (!start) return ''
  const partsOf = (date: string): string[] => date.split('-').map((part) => String(Number(part)))
  const [[firstYear, firstMonth, firstDay], [lastYear, lastMonth, lastDay]] = [
    partsOf(start),
    partsOf(end || start),
  ]
  const isNear = [firstYear, lastYear].includes(today.slice(0, 4)) && (end || start) >= today
  const first = `${isNear ? '' : `${firstYear}年`}${firstMonth}月${firstDay}日`
  if (!end || start === end) return first
  return `${first}-${start.slice(0, 7) === end.slice(0, 7) ? '' : `${lastMonth}月`}${lastDay}日`
}

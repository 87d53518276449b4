/**
 * "3月5日-8日", "3月30日-4月2日", or "3月5日" for one day. Dates are "YYYY-MM-DD"; a year other than that of `today` is
 * shown: "2027年3月5日-8日".
 */
export function daysText(start: string, end: string, today: string): string {
  if (!start) return ''
  const [[firstYear, firstMonth, firstDay], [lastYear, lastMonth, lastDay]] = [start, end || start].map(
    (date) => date.split('-').map(Number),
  ) as [number[], number[]]
  const isThisYear = firstYear === Number(today.slice(0, 4)) && firstYear === lastYear
  const first = `${isThisYear ? '' : `${firstYear}年`}${firstMonth}月${firstDay}日`
  if (!end || start === end) return first
  if (firstYear !== lastYear) return `${first}-${lastYear}年${lastMonth}月${lastDay}日`
  return `${first}-${firstMonth === lastMonth ? '' : `${lastMonth}月`}${lastDay}日`
}

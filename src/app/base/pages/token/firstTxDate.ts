import { Tools } from '@core/tools'

/** The local day, as date fields write it: "2024-05-31". */
const dayText = (date: Date): string => Tools.SimpleDateFormat('yyyy-MM-dd').format(date)

/** A date with a time and no zone is read as local; without the time it would be UTC. */
const midnightOf = (day: string) => new Date(`${day}T00:00`).getTime() / 1000

/** Where the Monero server's scan starts: local midnight of that day, in seconds. Today for no day or one to come. */
export function firstTxDate(day: string): number {
  const [chosen, today] = [midnightOf(day), midnightOf(dayText(new Date()))]
  return chosen < today ? Math.max(0, chosen) : today
}

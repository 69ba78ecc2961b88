import { pause } from '@core/tools'

/** Seconds that further servers have once one has answered. */
const PATIENCE = 4

/** One by one: reading a huge answer, which a liar may send, keeps the phone from hearing anybody, but not its clock. */
export async function awake(seconds: number): Promise<void> {
  for (let left = seconds; left > 0; left--) await pause(1000)
}

/**
 * All answers that have come by some seconds after the first one.
 * @param steps so many things are asked of a server for one answer: whoever lies is through with them at once
 */
export async function hear<T>(questions: readonly Promise<T>[], steps = 1): Promise<T[]> {
  const answers: T[] = []
  const all = questions.map(async (question) => answers.push(await question))
  await Promise.any(all).catch(() => {})
  await Promise.race([Promise.allSettled(all), awake(steps * PATIENCE)])
  return answers
}

/** What each server of a line says. Nothing where it has only one. */
export async function hearServers<Line extends { readonly eachServer: readonly Line[] }, T>(
  line: Line | null | undefined,
  question: (server: Line) => Promise<T>,
  steps = 1,
): Promise<T[]> {
  const servers = line?.eachServer ?? []
  return servers.length > 1 ? hear(servers.map(question), steps) : []
}

/** The first of these answers that is sought. Undefined once all have come, or have had the same time. */
export function seek<T>(questions: readonly Promise<T>[], isSought: (answer: T) => boolean): Promise<T | undefined> {
  const found = questions.map(async (question) => {
    const answer = await question
    if (isSought(answer)) return answer
    throw new Error('not the answer that is sought')
  })
  return Promise.any([...found, hear(questions).then(() => undefined)])
}

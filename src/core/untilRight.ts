import { _t, Alert } from './globals'

/** The title and message of a notice. */
export type Notice = readonly [title: string, message?: string]

/** Null when the user gives up. After the notice that an answer is wrong, the same question stands there again. */
export async function untilRight(
  ask: () => Promise<string>,
  isRight: (answer: string) => boolean | Promise<boolean>,
  ...wrong: Notice
): Promise<string | null> {
  const answer = await ask().catch(() => null)
  if (answer === null || (await isRight(answer))) return answer
  const [title, message] = wrong
  await new Promise<void>((onPress) => Alert(title, message, [{ text: _t('common.ok'), onPress }]))
  return untilRight(ask, isRight, ...wrong)
}

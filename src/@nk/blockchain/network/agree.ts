import { hear } from './hear'

/**
 * For what is signed and stands on no screen: the answer that two servers share. Where only one of them answers it is believed,
 * and named. Null where they differ.
 */
export async function agreeing<Server, Answer>(
  servers: readonly Server[],
  question: (server: Server) => Promise<Answer>,
): Promise<{ readonly answer: Answer; readonly toldBy: Server | null } | null> {
  const asked = servers.map(async (server) => ({ answer: await question(server), toldBy: server }))
  const [told = await asked[0]!, ...others] = await hear(asked)
  if (others.length === 0) return told
  const texts = [told, ...others].map(({ answer }) => JSON.stringify(answer))
  const agreed = texts.findIndex((text, n) => texts.includes(text, n + 1))
  return agreed < 0 ? null : { answer: [told, ...others][agreed]!.answer, toldBy: null }
}

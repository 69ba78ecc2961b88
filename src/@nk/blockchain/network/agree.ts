import { SECOND } from '@core/spans'
import { pause } from '@core/tools'

/** Further servers have so long once one has answered. */
const PATIENCE = 4 * SECOND

/**
 * For what is signed and stands on no screen: the answer that two servers share. Where only one of them answers it is believed,
 * and named. Null where they differ.
 */
export async function agreeing<Server, Answer>(
  servers: readonly Server[],
  question: (server: Server) => Promise<Answer>,
): Promise<{ readonly answer: Answer; readonly server: Server | null } | null> {
  const answers: { readonly answer: Answer; readonly server: Server }[] = []
  const asked = servers.map(async (server) => answers.push({ answer: await question(server), server }))
  await Promise.any(asked).catch(() => asked[0]) // its reason, where none answers
  await Promise.race([Promise.allSettled(asked), pause(PATIENCE)])
  if (answers.length === 1) return answers[0]!
  const texts = answers.map(({ answer }) => JSON.stringify(answer))
  const agreed = answers.find((_, n) => texts.includes(texts[n]!, n + 1))
  return agreed ? { answer: agreed.answer, server: null } : null
}

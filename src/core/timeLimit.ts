/** Ends what takes too long. It begins anew after each question to the user. */
export function timeLimit(milliseconds: number, onTimeUp: () => void) {
  const start = () => setTimeout(onTimeUp, milliseconds)
  let timer = start()
  const stop = () => clearTimeout(timer)
  return {
    stop,
    async whileAsked<Answer>(answer: Promise<Answer>): Promise<Answer> {
      stop()
      try {
        return await answer
      } finally {
        timer = start()
      }
    },
  }
}

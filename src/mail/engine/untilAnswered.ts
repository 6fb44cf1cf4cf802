import { isGivenUp } from './MailDirectError.ts'

const mostTries = 3

/** Whoever begins something else with the mail ends what is under way; what is still wanted is asked for again. */
export async function untilAnswered<Answer>(
  ask: () => Promise<Answer>,
  isWanted: () => boolean,
): Promise<Answer> {
  for (let tries = 1; ; tries++) {
    try {
      return await ask()
    } catch (error) {
      if (!isGivenUp(error) || tries === mostTries || !isWanted()) throw error
    }
  }
}

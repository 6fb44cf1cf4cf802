import type { Asker } from '#relay/http/SignedIn.ts'
import { isUncertain } from '#shared/isUncertain.ts'

const againWithinMs = 3000

/** For what comes to the same if it happens twice: when the answer gets lost, the relay is asked once more. */
export async function askTwice(
  { ask }: Pick<Asker, 'ask'>,
  path: string,
  body: object,
): ReturnType<Asker['ask']> {
  const reply = await ask('POST', path, { body })
  return isUncertain(reply) ? ask('POST', path, { body, timeoutMs: againWithinMs }) : reply
}

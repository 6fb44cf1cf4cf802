import type { Answer } from '#relay/http/askRelay.ts'
import { isUncertain, type OnceOnly, type RequestKeys } from '#shared/RequestKeys.ts'

interface Addition {
  what: OnceOnly
  /** The ids of those of this name that are there now. */
  listed: () => Promise<string[] | Answer | undefined>
  add: () => Promise<Answer | undefined>
}

/**
 * Adds what the relay would add again when it is asked again. After an answer that got lost it is only asked for once
 * more if nothing has come of it.
 */
export async function addOnce(
  keys: RequestKeys,
  { add, listed, what }: Addition,
): Promise<Answer | undefined> {
  const there = await listed()
  if (!Array.isArray(there)) return there
  if ((await keys.open(what, there)) === 'other') {
    await keys.forget(what)
    return { ok: {} }
  }
  const request = await keys.begin(what, there)
  const answer = await add()
  if (answer && (answer.ok || !isUncertain(answer))) request.settle()
  return answer
}

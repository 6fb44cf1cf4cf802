import type { Answer } from '#relay/http/askRelay.ts'
import { isUncertain, type OnceOnly, type RequestKeys } from '#shared/RequestKeys.ts'

interface Addition {
  what: OnceOnly
  /** The ids of those of this name that are there now. */
  listed: () => Promise<string[] | Answer | undefined>
  add: () => Promise<Answer | undefined>
  remove: (id: string) => Promise<unknown>
}

/**
 * Adds what the relay would add again when it is asked again. After an answer that got lost it is only asked for once
 * more if nothing has come of it.
 */
export async function addOnce(keys: RequestKeys, addition: Addition): Promise<Answer | undefined> {
  const { add, listed, what } = addition
  const there = await listed()
  if (!Array.isArray(there)) return there
  if ((await keys.open(what, there)) === 'other') {
    await keys.forget(what)
    return { ok: {} }
  }
  const request = await keys.begin(what, there)
  const answer = await add()
  if (answer && (answer.ok || !isUncertain(answer))) request.settle()
  if (answer?.ok) void removeTwins(addition, there)
  return answer
}

/** A browser repeats a request by itself when the line breaks before its answer. */
async function removeTwins({ listed, remove }: Addition, earlier: readonly string[]) {
  const now = await listed()
  const come = Array.isArray(now) ? now.filter((id) => !earlier.includes(id)) : []
  for (const id of come.slice(1)) await remove(id)
}

/**
 * What each room keeps on the phone for the account that signs out, in memory or stored. A room that caches something
 * exports a `forget…` of its own and has a line here; it is fetched only now, so that the start stays light.
 */
const rooms: readonly (() => Promise<() => unknown>)[] = []

/** Empties them all; one that fails keeps none of the others from it. */
export async function forgetAccount() {
  const outcomes = await Promise.allSettled(rooms.map(async (load) => (await load())()))
  for (const outcome of outcomes) if (outcome.status === 'rejected') console.error(outcome.reason)
}

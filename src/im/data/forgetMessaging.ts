import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { clearKeptChats } from './chats/KeptChats.ts'
import { type KeptThreads, keptThreads } from './threads/KeptThreads.ts'

/** Earlier versions of the app kept messages there. */
const formerThreads = 'tovra.im.thread.'

/** Leaves nothing on the phone of what anybody wrote; the relay has it. */
export async function forgetMessaging(
  _former?: unknown,
  store: KeyValueStore = keyValue,
  threads: KeptThreads = keptThreads,
) {
  clearKeptChats(store)
  for (const key of store.keys()) if (key.startsWith(formerThreads)) store.remove(key)
  await threads.clear()
}

import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { outboxStorage } from '#shared/outboxStorage.ts'
import { clearKeptChats } from './chats/ImConversationCache.ts'
import { wipeSendQueues } from './outbox/KeptQueue.ts'
import { keptFiles } from './send/files/OutgoingFiles.ts'
import { type ImThreadCache, keptThreads } from './threads/ImThreadCache.ts'

/** Earlier versions of the app kept messages there. */
const formerThreads = 'tovra.im.thread.'

/**
 * Leaves nothing on the phone of what anybody wrote: the relay has it, but for messages that never got there. Those
 * wait for their writer's return where the relay has ended the sign-in and nobody could be asked.
 */
export async function forgetMessaging(
  { isByRelay = false }: { isByRelay?: boolean } = {},
  store: KeyValueStore = keyValue,
  threads: ImThreadCache = keptThreads,
) {
  const unsent = isByRelay ? [] : [wipeSendQueues(outboxStorage), keptFiles.clear()]
  clearKeptChats(store)
  for (const key of store.keys()) if (key.startsWith(formerThreads)) store.remove(key)
  await Promise.all([threads.clear(), ...unsent])
}

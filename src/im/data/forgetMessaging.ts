import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { outboxStorage } from '#shared/outboxStorage.ts'
import { clearKeptChats } from './chats/ImConversationCache.ts'
import { clearUnlistedChats } from './chats/UnlistedChats.ts'
import { wipeSendQueue } from './outbox/KeptQueue.ts'
import { draftFileKeys } from './send/composer/composerDrafts.ts'
import { keptFiles, OutgoingFiles } from './send/files/OutgoingFiles.ts'
import { type ImThreadCache, keptThreads } from './threads/ImThreadCache.ts'

/** Earlier versions of the app kept messages there. */
const formerThreads = 'tovra.im.thread.'

interface Former {
  username: string
  isByRelay?: boolean
  isDeleted?: boolean
}

/**
 * Leaves nothing on the phone of what the relay has of anybody, and of the account that signs out not even messages
 * that never got there. Those wait for their writer's return where the relay has ended the sign-in and nobody could be
 * asked. Files of drafts stay as long as their words.
 */
export async function forgetMessaging(
  { isByRelay = false, isDeleted = false, username }: Former,
  store: KeyValueStore = keyValue,
  threads: ImThreadCache = keptThreads,
) {
  clearKeptChats(store)
  clearUnlistedChats(store)
  for (const key of store.keys()) if (key.startsWith(formerThreads)) store.remove(key)
  await Promise.all([
    threads.clear(),
    !isByRelay && forgetUnsent(username, isDeleted ? [] : draftFileKeys(store)),
  ])
}

async function forgetUnsent(account: string, drafted: readonly string[]) {
  await wipeSendQueue(outboxStorage, account)
  const files = new OutgoingFiles(keptFiles, account)
  await files.forget((await files.kept()).filter((key) => !drafted.includes(key)))
}

/*
 * Clears one account's unsent writing from the key-value store, the outbox, the image drafts and
 * the kept files. The key-value store goes first, key by key; the other three are then cleared
 * side by side, and the promise settles on them together.
 */
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { type OutboxStorage, outboxStorage } from '#shared/outboxStorage.ts'
import { ImageDraftStore } from './sending/enclosures/ImageDraftStore.ts'
import { keptFiles } from './sending/enclosures/KeptFiles.ts'
import { loadLocalQueue, saveChatQueue } from './sending/LocalQueue.ts'

/** Deletes what an account has written here and not sent: drafts, waiting messages, and those on their way. */
export async function forgetConversations(
  { account }: { account: string },
  store: KeyValueStore = keyValue,
  outbox: OutboxStorage = outboxStorage,
) {
  // Without an account the suffix below would be a bare dot and the prefix a bare "|", which name
  // nobody.
  if (!account) return
  const isOwn = (key: string) =>
    /^tovra\.(?:chat|claude)\./.test(key) && key.endsWith(`.${encodeURIComponent(account)}`)
  for (const key of store.keys()) {
    if (isOwn(key) || store.get(`${key}.account`) === account) {
      store.remove(key)
      store.remove(`${key}.account`)
    } else if (/^tovra\.(?:chat|claude)\.queue\./.test(key)) {
      // A queue key that isn't the account's own may still hold its entries among those of others,
      // so it is filtered, and written back only if something was dropped.
      const entries = loadLocalQueue(store, key)
      const others = entries.filter((entry) => entry.account !== account)
      if (others.length < entries.length) saveChatQueue(store, key, others)
    }
  }
  await Promise.all([
    outbox.removeAll(isOwn),
    new ImageDraftStore(store).forget(`${account}|`),
    keptFiles.forget(`${account}|`),
  ])
}

/*
 * Two stores are cleared in turn: entries of the key-value store go by whole key or by draft
 * prefix, then the image store forgets what is filed under the account and that same prefix.
 */
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import { ImageDraftStore } from '../chat/sending/enclosures/ImageDraftStore.ts'
import {
  recentTopChatModelsKey,
  sentLettersKey,
  topChatDraftKey,
  topChatEditsKey,
  topChatLastKey,
  topChatModelKey,
} from './storedKeys.ts'

/** Deletes what an account has written here and not sent, and which chat and model it used last. */
export async function forgetHostedChat(
  former: { account: string; username: string },
  store: KeyValueStore = keyValue,
) {
  const account = accountKeyOf(former)
  const drafts = topChatDraftKey(account)
  const own = [topChatLastKey(account), topChatModelKey(account), sentLettersKey(account)]
  // The recent models hang on the bare account, not on the key made with the username.
  own.push(topChatEditsKey(account), recentTopChatModelsKey(former.account))
  for (const key of store.keys()) if (own.includes(key) || key.startsWith(drafts)) store.remove(key)
  await new ImageDraftStore(store).forget(`${account}|${drafts}`)
}

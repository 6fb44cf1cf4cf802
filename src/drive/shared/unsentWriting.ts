import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'

/** Under which lies what an account has written in tables and documents and the relay hasn't taken. */
export const unsentWritingKey = (account: string) => `tovra.cloud.unsent.${JSON.stringify([account])}`

/** Deletes it. */
export function forgetUnsentWriting({ username }: { username: string }, store: KeyValueStore = keyValue) {
  store.remove(unsentWritingKey(username))
}

import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'

/** Under which lies what an account has written in tables and documents and the relay hasn't taken. */
export const unsentWritingKey = (account: string) => `tovra.cloud.unsent.${JSON.stringify([account])}`

/** Under which lie the names of the files that are on their way to the drive. */
export const uploadingKey = (account: string) => `tovra.drive.uploading.${JSON.stringify([account])}`

/** Deletes both. */
export function forgetUnsentWriting({ username }: { username: string }, store: KeyValueStore = keyValue) {
  store.remove(unsentWritingKey(username))
  store.remove(uploadingKey(username))
}

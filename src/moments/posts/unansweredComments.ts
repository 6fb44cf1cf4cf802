import type { KeyValueStore } from '#platform/keyValue.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { type GivenId, givenId, isRecord, readRows } from '#shared/records.ts'

/** A comment of which nobody knows whether the relay has it. */
interface UnansweredComment {
  /** The ids of those that were there before. */
  known: readonly GivenId[]
}

/** Those of one account. They outlive the app, so that the next try doesn't say the same twice. */
export const unansweredComments = (storage: KeyValueStore, account: string) =>
  new KeptDrafts<UnansweredComment>({
    storage,
    key: `tovra.moments.unanswered.${JSON.stringify([account])}`,
    read: (value) => (isRecord(value) ? { known: readRows(value.known, givenId) } : undefined),
    clean: (comment) => comment,
  })

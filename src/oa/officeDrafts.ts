import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'

const subjects = ['designs', 'forms', 'opinions', 'papers'] as const

interface Parts<Draft> {
  subject: (typeof subjects)[number]
  /** Reads what was stored. */
  read: (value: unknown) => Draft | undefined
  /** A draft as it can be stored. */
  clean?: (draft: Draft) => Draft | undefined
}

const keyOf = (account: string, subject: string) => `tovra.oa.${subject}.${JSON.stringify([account])}`

export const officeDraftsIn = <Draft extends object>(
  storage: KeyValueStore,
  account: string,
  { subject, read, clean = (draft) => draft }: Parts<Draft>,
) => new KeptDrafts<Draft>({ storage, key: keyOf(account, subject), read, clean })

/** What somebody writes in the office and hasn't sent. It outlives the page, and waits for their return. */
export const officeDrafts = <Draft extends object>(parts: Parts<Draft>) =>
  perSignIn((_: MultiNodeController, account) => officeDraftsIn(keyValue, account, parts))

/** Deletes all of it that an account has. */
export function forgetOfficeDrafts({ username }: { username: string }, store: KeyValueStore = keyValue) {
  for (const subject of subjects) store.remove(keyOf(username, subject))
}

import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { filledText, isRecord } from '#shared/records.ts'

/** What somebody is writing about an approval: to go with their decision, and beside it. */
export interface Opinion {
  opinion: string
  comment: string
}

const keyOf = (account: string) => `tovra.oa.opinions.${JSON.stringify([account])}`

const read = (value: unknown): Opinion | undefined =>
  isRecord(value)
    ? { opinion: filledText(value.opinion) ?? '', comment: filledText(value.comment) ?? '' }
    : undefined

/** By the approval's id. They outlive the page. */
export const keptOpinionsOf = perSignIn(
  (_: MultiNodeController, account) =>
    new KeptDrafts<Opinion>({ storage: keyValue, key: keyOf(account), read, clean: read }),
)

/** Deletes what an account has written about approvals and not sent. */
export function forgetOpinions({ username }: { username: string }, store: KeyValueStore = keyValue) {
  store.remove(keyOf(username))
}

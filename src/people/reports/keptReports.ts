import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { LateController } from '#relay/http/SignedIn.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { isRecord, textOf } from '#shared/records.ts'
import { type ReportReason, type ReportTarget, reportReasons } from './reports.ts'

/** A report that isn't sent yet. */
interface KeptReport {
  reason?: ReportReason | undefined
  note: string
}

const keyOf = (account: string) => `tovra.reports.${JSON.stringify([account])}`

const read = (value: unknown): KeptReport | undefined =>
  isRecord(value)
    ? { reason: reportReasons.find(({ id }) => id === value.reason)?.id, note: textOf(value.note) }
    : undefined

/** By `reportId`. They outlive the page. */
export const keptReportsOf = perSignIn(
  (_: LateController, account) =>
    new KeptDrafts<KeptReport>({ storage: keyValue, key: keyOf(account), read, clean: (draft) => draft }),
)

/** What an assistant writes is known by its place: the text may go on while somebody reports it. */
export function reportId(target: ReportTarget) {
  if (target.kind !== 'ai') return JSON.stringify(target)
  const { at, message, session, surface } = target.ai
  return JSON.stringify([surface, session, message ?? at])
}

export const forgetReports = ({ username }: { username: string }, store: KeyValueStore = keyValue) =>
  store.remove(keyOf(username))

import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { readDraftText, savedMailsKey } from '../engine/MailDrafts.ts'
import type { MailAccountRow, MailDraftText } from '../engine/mailRecords.ts'

/** A mail that isn't finished, with the mailbox from which it is to leave. */
export interface KeptMail extends MailDraftText {
  /** It was saved as this draft. */
  id?: string
  /** And nothing was written since. */
  isSaved?: boolean
  account: Pick<MailAccountRow, 'id' | 'email'>
}

const keyOf = (account: string) => `tovra.mail.writing.${encodeURIComponent(account)}`

function read(value: unknown): KeptMail | undefined {
  if (!isRecord(value) || !isRecord(value.account)) return
  const [id, email] = [filledText(value.account.id), filledText(value.account.email)]
  if (!id || !email) return
  const draftId = filledText(value.id)
  const isSaved = value.isSaved === true
  return { account: { id, email }, ...(draftId && { id: draftId }), isSaved, ...readDraftText(value) }
}

/** What somebody is writing, so that it outlives the page. */
export const keptMailOf = (storage: KeyValueStore, account: string) =>
  new KeptDrafts<KeptMail>({ storage, key: keyOf(account), read, clean: (mail) => mail })

export function forgetKeptMail({ account }: { account: string }) {
  for (const key of [keyOf(account), savedMailsKey(account)]) keyValue.remove(key)
}

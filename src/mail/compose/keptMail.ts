import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { filledText, isRecord, textOf } from '#shared/records.ts'
import type { MailAccountRow, MailDraftText } from '../engine/mailRecords.ts'

/** A mail that isn't finished, with the mailbox from which it is to leave. */
export interface KeptMail extends MailDraftText {
  account: Pick<MailAccountRow, 'id' | 'email'>
}

const keyOf = (account: string) => `tovra.mail.writing.${encodeURIComponent(account)}`

function read(value: unknown): KeptMail | undefined {
  if (!isRecord(value) || !isRecord(value.account)) return
  const [id, email] = [filledText(value.account.id), filledText(value.account.email)]
  if (!id || !email) return
  const { to, cc, subject, body } = value
  return {
    account: { id, email },
    to: textOf(to),
    cc: textOf(cc),
    subject: textOf(subject),
    body: textOf(body),
  }
}

/** What somebody is writing, so that it outlives the page. */
export const keptMailOf = (storage: KeyValueStore, account: string) =>
  new KeptDrafts<KeptMail>({ storage, key: keyOf(account), read, clean: (mail) => mail })

export const forgetKeptMail = ({ account }: { account: string }) => keyValue.remove(keyOf(account))

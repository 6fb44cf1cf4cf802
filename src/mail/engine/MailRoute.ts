import type { FoundAccount } from './lookup/AccountLookup.ts'
import type { MailCommands } from './MailBackend.ts'

/** What needs the mailbox itself; the rest is known on the phone. */
export type RemoteMethod = Exclude<
  keyof MailCommands,
  'mail.accounts' | 'mail.drafts' | 'mail.draftSave' | 'mail.draftDelete' | 'mail.grant'
>

export interface MailRequest<Method extends RemoteMethod = RemoteMethod> {
  requestId: string
  method: Method
  found: FoundAccount
  params: object
  /** Whether anybody still waits for the answer. */
  isCurrent(): boolean
}

/** A way on which mail is read and sent. */
export interface MailRoute {
  execute<Method extends RemoteMethod>(request: MailRequest<Method>): Promise<MailCommands[Method][1]>
  cancel(requestId: string): void
  /** Ends the work for an account, or for all; `clear` deletes what is kept of their mail too. */
  release(accountId: string | undefined, clear: boolean): Promise<void>
}

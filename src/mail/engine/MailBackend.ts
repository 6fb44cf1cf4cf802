import type { MailAccountView } from '../accounts/MailAccountDirectory.ts'
import type { MailAccountIcon } from '../records/accountIcon.ts'
import type { MailOAuthCredential, MailOAuthRevokeResult, MailOAuthStart } from '../records/oauthRecords.ts'
import type {
  MailAccounts,
  MailAttachmentFile,
  MailboxInfo,
  MailDraft,
  MailDraftText,
  MailMessage,
  MailMessageRef,
  MailMessageSummary,
  MailOutboxEntry,
  MailSendResult,
  MailSyncProgress,
} from './mailRecords.ts'

interface OfAccount {
  accountId: string
}

/** What can be asked about mail, with its answers. */
export interface MailCommands {
  'mail.accounts': [params: object, answer: MailAccounts]
  'mail.mailboxes': [params: OfAccount, answer: { mailboxes: MailboxInfo[] }]
  'mail.messages': [
    params: OfAccount & { mailbox: string; limit?: number; cursor?: string },
    /** After the cursor "remote" the rest is on the server: `mail.sync` fetches it. */
    answer: { messages: MailMessageSummary[]; nextCursor?: string },
  ]
  'mail.sync': [params: OfAccount & { mailboxes?: string[]; older?: boolean }, answer: unknown]
  'mail.message': [params: OfAccount & MailMessageRef, answer: { message: MailMessage }]
  'mail.attachment': [params: OfAccount & MailMessageRef & { index: number }, answer: MailAttachmentFile]
  'mail.drafts': [params: OfAccount, answer: { drafts: MailDraft[] }]
  'mail.draftSave': [
    params: OfAccount & { draft: MailDraftText & { id?: string } },
    /** What a full phone has no room for is gone once the mail is closed. */
    answer: { draft: MailDraft; isFull?: boolean },
  ]
  /** Not while it is being sent. */
  'mail.draftDelete': [params: OfAccount & { draftId: string }, answer: unknown]
  /** Allows one sending of the draft as it stands. */
  'mail.grant': [params: OfAccount & { draftId: string }, answer: { token: string }]
  'mail.send': [params: OfAccount & { draftId: string; directToken: string }, answer: MailSendResult]
  'mail.outbox': [params: OfAccount, answer: { outbox: MailOutboxEntry[] }]
  'mail.sentRetry': [params: OfAccount & { outboxId: string }, answer: { saved: boolean }]
}

export interface ManualServersRequest {
  /** Missing for a new account. */
  id?: string
  email: string
  label: string
  icon?: MailAccountIcon
}

export type ManualServersAnswer =
  | { cancelled: true }
  /** With `pending` the servers wait on the phone for the account list. */
  | { id: string; pending?: true }

/** Reads and writes the mail of one user's accounts, wherever each of them lives. */
export interface MailBackend {
  command<Method extends keyof MailCommands>(
    method: Method,
    params: MailCommands[Method][0],
    timeoutMs?: number,
  ): Promise<MailCommands[Method][1]>
  /**
   * Gives up what is under way for an account, or for all; every answer that was waited for is outdated then. Only
   * attachments still come.
   */
  cancel(accountId?: string): void
  /** Whoever needs it says so until they call the answer; the last one to do that releases it. */
  hold(): () => void
  /** Ends the work for an account, or for all; `clear` deletes what is kept of their mail too. */
  release(accountId?: string, clear?: boolean): void
  onSyncProgress(listener: (progress: MailSyncProgress) => void): () => void
  /** Hears of texts that arrive after the answer to `mail.message`. */
  onMessageReady(listener: (accountId: string, message: MailMessage) => void): () => void
  oauthStart(provider: MailOAuthCredential['provider'], accountId?: string): Promise<MailOAuthStart>
  oauthComplete(sessionId: string): Promise<MailAccountView>
  oauthRevoke(accountId: string): Promise<MailOAuthRevokeResult>
  /** Opens the phone's own form for servers. */
  configureManual(request: ManualServersRequest, expectedVersion?: number): Promise<ManualServersAnswer>
  /** Lets the phone find the servers by itself again. */
  restoreDiscovery(id: string, expectedVersion?: number): Promise<void>
}

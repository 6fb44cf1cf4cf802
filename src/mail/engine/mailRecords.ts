import type { MailHtmlBody } from '../html/prepareMailHtml.ts'
import type { MailAccountIcon } from '../records/accountIcon.ts'

/** An account as the list of mailboxes shows it. */
export interface MailAccountRow {
  id: string
  email: string
  label?: string
  providerHint?: string
  icon?: MailAccountIcon
  /** Its servers were entered by hand, on this phone. */
  manual?: boolean
  /** No other device knows it. */
  localOnly?: boolean
  /** Its servers were entered by hand and follow the user to other devices. */
  directoryManual?: boolean
  imapStatus: 'unverified'
  smtpStatus: 'unverified'
  addedAt: 0
}

export interface MailAccounts {
  accounts: MailAccountRow[]
  /** What to tell above the list, which may then be the one of last time. */
  directoryError?: string
  /** This phone can keep servers entered by hand. */
  manualSupported?: true
}

export interface MailboxInfo {
  path: string
  count: number
  unread: number
  uidValidity: number
  lastSuccessAt?: number
}

/** Names a message; its number counts only together with the validity of its mailbox. */
export interface MailMessageRef {
  mailbox: string
  uidValidity: number
  uid: number
}

export interface MailMessageSummary extends MailMessageRef {
  subject: string
  /** As it shows: a name with an address, or several. */
  from: string
  to: string
  sentAt?: number
  internalDate?: number
  size: number
  snippet: string
  unread: boolean
}

export interface MailAddress {
  name: string
  address: string
}

export interface MailAttachment {
  index: number
  filename: string
  contentType: string
  size: number
  /** Belongs into the text, as a picture does. */
  inline: boolean
  contentId?: string
}

export interface MailMessage extends MailMessageRef {
  subject: string
  from: MailAddress[]
  to: MailAddress[]
  cc: MailAddress[]
  replyTo: MailAddress[]
  date?: number
  messageId: string
  text: string
  html?: MailHtmlBody
  attachments: MailAttachment[]
  unread: boolean
  size: number
}

export interface MailAttachmentFile {
  filename: string
  contentType: string
  size: number
  base64: string
}

export interface MailOutboxEntry {
  id: string
  subject: string
  state: 'sending' | 'sent' | 'failed' | 'unknown'
  sentCopy?: 'pending' | 'saved'
  detail?: string
}

/** What is written; the addresses are separated by commas. */
export interface MailDraftText {
  to: string
  cc: string
  subject: string
  body: string
  /** The attachments of a forwarded mail, which don't go along. */
  leftOut?: readonly string[]
}

export interface MailDraft extends MailDraftText {
  id: string
  updatedAt: number
  /** It isn't sent again. */
  mayHaveLeft?: boolean
}

export interface MailSendResult {
  /** "failed" is certain; after "unknown" the mail may have arrived. */
  outcome: 'sent' | 'failed' | 'unknown'
  outboxId?: string
  sentCopy?: 'pending' | 'saved'
  message?: string
}

export interface MailSyncProgress {
  requestId?: string
  accountId: string
  mailbox: string
  loaded: number
  total: number
  available: number
}

import type { KeyValueStore } from '#platform/keyValue.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { redactMailCredentials } from '#shared/mail/credentialRedaction.ts'
import { isRecord } from '#shared/records.ts'

export interface MessageEdit {
  text: string
  /** "new": the editor comes into view. "sent": it is closed until the computer has answered. */
  state?: 'new' | 'sent'
  /** Why it wasn't sent. */
  error?: string
}

/** Messages that the user is writing anew, sent ones and those that wait, by their ids. */
export type MessageEdits = KeptDrafts<MessageEdit>

export const messageEdits = (storage: KeyValueStore, key: string): MessageEdits =>
  new KeptDrafts<MessageEdit>({
    storage,
    key,
    read: (value) => (isRecord(value) && typeof value.text === 'string' ? { text: value.text } : undefined),
    clean: ({ text }) => ({ text: redactMailCredentials(text) }),
  })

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
  /** Only because the computer couldn't be reached: that ends by itself. */
  isPassing?: boolean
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

/** The computer is within reach again, so nothing keeps these messages from being sent. */
export function forgetPassingErrors(edits: MessageEdits) {
  for (const [id, { text, isPassing }] of edits.all()) if (isPassing) edits.keep(id, { text })
}

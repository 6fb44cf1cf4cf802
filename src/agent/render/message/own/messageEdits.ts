import type { KeyValueStore } from '#platform/keyValue.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { redactMailCredentials } from '#shared/mail/credentialRedaction.ts'
import { isRecord } from '#shared/records.ts'
import { editableText } from './resentText.ts'

export interface MessageEdit {
  text: string
  /**
   * "new": the editor comes into view. "sent": it is closed until the computer has answered. "saved": so it is for a
   * message that waits, and outlives the page: the message mustn't leave as it was.
   */
  state?: 'new' | 'sent' | 'saved'
  /** What was saved before the editor was opened again, and holds if that is cancelled. It lasts as long as the page. */
  saved?: string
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
    read: (value) =>
      isRecord(value) && typeof value.text === 'string' ? storedForm(value.text, value.state) : undefined,
    clean: ({ text, state }) => storedForm(redactMailCredentials(text), state),
  })

const storedForm = (text: string, state: unknown): MessageEdit =>
  state === 'saved' ? { text, state } : { text }

/** Another message has taken the place of the one that was written anew. Somebody may have written on since. */
export function closeReplaced(edits: Pick<MessageEdits, 'drop'>, sent: { replaces?: string; text: string }) {
  if (sent.replaces) edits.drop(sent.replaces, { text: editableText(sent.text, false) ?? '' })
}

/** The computer is within reach again, so nothing keeps these messages from being sent. */
export function forgetPassingErrors(edits: MessageEdits) {
  for (const [id, { text, isPassing }] of edits.all()) if (isPassing) edits.keep(id, { text })
}

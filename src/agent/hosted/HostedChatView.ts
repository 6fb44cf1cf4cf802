import type { ComposerDraft } from '../chat/sending/ComposerDraft.ts'
import type { LiveReplyView } from './LiveReply.ts'
import type { TopChatMessage, TopChatQueued, TopChatSessionRow } from './records.ts'

/** A text that is being rewritten, by the id of its message. */
export interface TextEdit {
  id: string
  draft: string
}

/** What is written in a message's editor; nothing while none is open. */
export const draftFor = (edits: readonly TextEdit[], id: string) =>
  edits.find((edit) => edit.id === id)?.draft

export interface HostedChatView extends LiveReplyView {
  /** Newest first; absent until the list has come once. */
  sessions?: readonly TopChatSessionRow[]
  /** The chat in sight; a new one has no id before its first message. */
  id?: string
  title: string
  messages: readonly TopChatMessage[]
  /** The chat is being read. */
  isLoading: boolean
  /** A reply is being written. */
  isRunning: boolean
  queued: readonly TopChatQueued[]
  /** The open editors, for messages that wait and for those that were replied to. */
  queuedEdits: readonly TextEdit[]
  messageEdits: readonly TextEdit[]
  /** Lines below the messages, translated: what went wrong, and what has to be known. */
  error?: string
  banner?: string
  /** A short line at the composer, translated; it goes by itself. */
  notice?: string
  /** What is being written in this chat: a store of its own, with `write(text)` and `detach([image])`. */
  composer: ComposerDraft
  /** The model that the user has chosen; `chosenTopChatModel` tells the one in use. */
  model?: string
}

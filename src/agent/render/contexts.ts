import { createContext } from 'react'
import { memoryKeyValue } from '#platform/keyValue.ts'
import type { ControllerLink } from '#relay/link.ts'
import type { SessionMessagePart } from '#shared/transcript/sessionMessages.ts'
import { type MessageEdits, messageEdits } from './message/messageEdits.ts'

/** Fetches what the computer left out of a transcript. */
export interface LeanBlockSource {
  /** The account, the computer, the world and the conversation, joined with "|". */
  key: string
  fetch(messageId: string, index: number): Promise<SessionMessagePart>
}

/** Which groups of operations are open, by the id of their first call. */
export interface OpsCollapseState {
  opened: ReadonlySet<string>
  toggle(operationId: string): void
}

/** What has become of a message of the user; "leaving" until the computer has said something of it. */
export type ReceiptState = 'leaving' | 'sent' | 'read' | 'withdrawn'

export interface Editing {
  edits: MessageEdits
  /** How many messages of the user follow that one, and go when it is written anew. */
  countAfter: (messageId: string) => number
}

/** The screen of a conversation provides these around its messages; without them, what needs them is left out. */
export const ChatCtlContext = createContext<Pick<ControllerLink, 'httpAuth'> | undefined>(undefined)
export const LeanBlockContext = createContext<LeanBlockSource | undefined>(undefined)
export const OpsCollapseStateContext = createContext<OpsCollapseState | undefined>(undefined)

/** Elsewhere an edit lasts as long as the page. */
export const EditingContext = createContext<Editing>({
  edits: messageEdits(memoryKeyValue(), ''),
  countAfter: () => 0,
})

/** Set by the message itself for the line below its last bubble. */
export const ReceiptStateContext = createContext<ReceiptState | undefined>(undefined)

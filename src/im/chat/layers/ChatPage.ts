import type { ChatRecordBody } from '#shared/im/messageBodies.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { OpenPages } from '#ui/panes/OpenPages.ts'

/** The pages that can lie over a chat. A new one also needs its component in `ChatPages`. */
export type ChatPage =
  /** What can be set for a chat with one person. */
  | { kind: 'info' }
  /** Who is in a group and what can be set for it, and the pages to which that leads. */
  | { kind: 'groupSettings' }
  | { kind: 'announcement' }
  | { kind: 'members' }
  | { kind: 'memberPicker'; mode: 'add' | 'remove' }
  /** The tables, documents and files of a group. */
  | { kind: 'cloud' }
  /** Messages that were forwarded as one; `depth` counts the records around them. */
  | { kind: 'record'; message: ImMessage; record: ChatRecordBody; depth: number }

const nameOf = (page: ChatPage) => (page.kind === 'record' ? `record ${page.depth}` : page.kind)

export const chatPages = () => new OpenPages<ChatPage>(nameOf)

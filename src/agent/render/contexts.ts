import { createContext } from 'react'
import type { HostImage } from '#files/computer/HostMediaCache.ts'
import type { CachedHostFile } from '#files/computer/readHostFileToCache.ts'
import type { ForwardPayload } from '#forward/content/payload.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { MediaItem } from '#shared/media/mediaItems.ts'
import type { SessionMessage, SessionMessagePart } from '#shared/transcript/sessionMessages.ts'
import { type MessageEdits, messageEdits } from './message/own/messageEdits.ts'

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
  /** Calls back whenever that may have changed; the answer ends it. */
  onMessages: (listener: () => void) => () => void
}

export interface Uploads {
  subscribe: (listener: () => void) => () => void
  find: (id: string) => { size: number; percent?: number; error?: string } | undefined
}

/** Who reads the conversation. */
export type Account = Pick<MultiNodeController, 'account' | 'httpAuth' | 'username'>

/** Reads a picture or a sound that lies on the conversation's computer; of a picture a small one, if that will do. */
export type HostMediaReader = (
  path: string,
  options?: { preview?: boolean },
) => Promise<HostImage | null | undefined>

/** Brings a file of that computer here to be played; whoever asked for it lets go of it. */
export type HostFileSource = (
  path: string,
  onProgress?: (percent: number) => void,
  signal?: AbortSignal,
) => Promise<CachedHostFile>

/** The screen of a conversation provides these around its messages; without them, what needs them is left out. */
/** Whether it is the conversation of an AI colleague. */
export const ColleagueSessionContext = createContext(true)
/** Who answers in it. */
export const AssistantNameContext = createContext('Pemberlo')
export const ChatCtlContext = createContext<Account | undefined>(undefined)
export const LeanBlockContext = createContext<LeanBlockSource | undefined>(undefined)
export const OpsCollapseStateContext = createContext<OpsCollapseState | undefined>(undefined)

export const HostMediaReaderContext = createContext<HostMediaReader | undefined>(undefined)
export const HostVideoSourceContext = createContext<HostFileSource | undefined>(undefined)
export const HostAudioSourceContext = createContext<HostFileSource | undefined>(undefined)
/** The files of messages on their way that are still on this phone. */
export const UploadsContext = createContext<Uploads | undefined>(undefined)
/** Saves a folder of media that the assistant has packed. */
export const SessionMediaZipContext = createContext<((path: string) => Promise<void>) | undefined>(undefined)

/** Elsewhere an edit lasts as long as the page. */
export const EditingContext = createContext<Editing>({
  edits: messageEdits(memoryKeyValue(), ''),
  countAfter: () => 0,
  onMessages: () => () => {},
})

/** Set by the message itself for the line below its last bubble. */
export const ReceiptStateContext = createContext<ReceiptState | undefined>(undefined)

/** What can be done with a whole reply; a screen that can't do one of them leaves it out. */
export interface ReplyActions {
  /** Makes a picture of it and of the question before it. */
  keepPicture?: (reply: SessionMessage) => void
  report?: (reply: SessionMessage, focus?: MediaItem) => void
}
export const ReplyActionsContext = createContext<ReplyActions>({})

/** What somebody can send on of a message: its words, its pictures or a video. */
export type Forwarded = Pick<ForwardPayload, 'images' | 'text' | 'video'>

/** Sends it to others; missing where that can't be done. */
export const ForwardContext = createContext<((content: Forwarded) => void) | undefined>(undefined)

/** Set by a reply for its media cards: reports one picture, sound or video of it. */
export const AiReportContext = createContext<((item: MediaItem) => void) | undefined>(undefined)

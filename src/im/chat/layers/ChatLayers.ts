import type { ReportTarget } from '#people/reports/reports.ts'
import type { ImFileBody } from '#shared/im/fileBodies.ts'
import { hasExpiredMedia } from '#shared/im/mediaExpiry.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import type { ResultShare } from '#shared/results/resultShare.ts'
import type { MapLocation } from '#shared/text/locationBlocks.ts'
import { Overs } from '#ui/layers/Over.tsx'
import type { WordSelectionSource } from '#ui/selection/WordSelection.ts'
import type { ChatGallery } from '../../data/threads/ChatGallery.ts'

/** The sheets and viewers that can lie over a chat and its pages. A new one also needs its component in `ChatLayersHost`. */
export type ChatLayer =
  /**
   * What can be done with a message and the link in it that was held; `beside` the place where the mouse or the keys
   * have asked for it.
   */
  | {
      kind: 'actions'
      message: ImMessage
      words?: WordSelectionSource | undefined
      link?: string | undefined
      beside?: { x: number; y: number }
    }
  /** Sends messages on to others, one by one or as one record. */
  | { kind: 'forward'; messages: readonly ImMessage[]; merge: boolean }
  | { kind: 'forwardToAi'; message: ImMessage }
  /** A text to select from, as the phone does it. */
  | { kind: 'text'; text: string; code: boolean }
  /** A text in single words, to tap what is wanted. */
  | { kind: 'chips'; text: string }
  /** Words of a message in its place, with ends to move. */
  | { kind: 'words'; source: WordSelectionSource }
  | { kind: 'report'; target: ReportTarget }
  /** What a group has besides its messages. */
  | { kind: 'groupMenu' }
  | { kind: 'todos' }
  /** Who reminds the group of its to-dos. */
  | { kind: 'todoHelper' }
  /** Who has read a message. */
  | { kind: 'readers'; message: Pick<ImMessage, 'at' | 'seq'> }
  /** An AI colleague or a bot, as this group has it. */
  | { kind: 'colleague'; colleagueId: string }
  /** What an AI colleague does for the group. */
  | { kind: 'colleagueWork'; colleagueId: string }
  /** An AI colleague whom one of the two hands over to the other. */
  | { kind: 'handover'; id: string; messageId: string }
  /** Asks the other one for help with a computer, or offers it. */
  | { kind: 'askAssistance' }
  /** Such help, as it stands. */
  | { kind: 'assistance'; id: string }
  /** The AI of a private chat. */
  | { kind: 'ai' }
  /** The pictures of the chat, or one from a forwarded record. */
  | { kind: 'images'; gallery: ChatGallery; isInChat: boolean }
  | { kind: 'video'; message: ImMessage; name: string; url: string }
  | { kind: 'preview'; message: ImMessage; file: ImFileBody }
  | { kind: 'place'; place: MapLocation }
  /** What a message tells of a result of another group. */
  | { kind: 'result'; share: ResultShare }
  /** Finds what was said in the chat, and so belongs to its thread. Pages over the chat stay aside meanwhile. */
  | { kind: 'search' }

export type LayerOf<Kind extends ChatLayer['kind']> = Extract<ChatLayer, { kind: Kind }>

/** The sheets and viewers over a chat. They end with the visit. */
export class ChatLayers extends Overs<ChatLayer> {
  /** Only one of each kind is open. */
  show = (layer: ChatLayer) => {
    this.keep(({ kind }) => kind !== layer.kind)
    this.open(layer)
  }

  closeAll = () => this.keep(() => false)

  /** Media that have expired aren't shown any longer. */
  closeExpired = (now: number) =>
    this.keep((layer) => {
      const message = shownIn(layer)
      return !message || !hasExpiredMedia(message, now)
    })
}

/** The search of the chat, while it is open. */
export const searchIn = ({ open }: ReturnType<ChatLayers['snapshot']>) =>
  open.find(({ what }) => what.kind === 'search')

function shownIn(layer: ChatLayer): ImMessage | undefined {
  switch (layer.kind) {
    case 'actions':
    case 'preview':
    case 'video':
      return layer.message
    case 'images': {
      const { images, index } = layer.gallery.snapshot()
      return images[index]?.message
    }
  }
  return undefined
}

/*
 * Turns one message into what is drawn for it. The content is worked out first, its kind picks a
 * component from the table, and the kind also decides the frame: a bubble, the wrapper for code,
 * or nothing. The two wrappers carry the mark by which bubblePress finds the words of a message.
 */
import type { ComponentType, ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../../Im.ts'
import { useVisit } from '../../ChatContext.ts'
import { isQuotable } from '../bubblePress.ts'
import { type ContentOf, isFramed, type MessageContent, messageContent } from '../messageContent.ts'
import { isOwnMessage } from '../rowKind.ts'
import styles from './bodies.module.css'
import { ContactCard, PlaceCard, RecordCard } from './Cards.tsx'
import {
  AudioMessage,
  FileMessage,
  PictureMessage,
  StickerMessage,
  VideoMessage,
  VoiceMessage,
} from './Files.tsx'
import { CodeMessage, ExpiredMessage, MarkdownMessage, PersonText } from './Texts.tsx'

/**
 * Kind ties a body to its own shape of content, so a component for voice can't be entered in the
 * table under text.
 */
export interface BodyProps<Kind extends MessageContent['kind']> {
  content: ContentOf<Kind>
  message: ImMessage
  mine: boolean
  /** When it came, for what draws that itself. */
  stamp?: ReactNode
}

/**
 * Typed over all kinds: one added to MessageContent without an entry here fails to compile.
 */
const bodies: { [Kind in MessageContent['kind']]: ComponentType<BodyProps<Kind>> } = {
  expired: ExpiredMessage,
  record: RecordCard,
  contact: ContactCard,
  location: PlaceCard,
  code: CodeMessage,
  markdown: MarkdownMessage,
  text: PersonText,
  voice: VoiceMessage,
  sticker: StickerMessage,
  image: PictureMessage,
  video: VideoMessage,
  audio: AudioMessage,
  file: FileMessage,
}

/** What a message says or carries, in the thread and in forwarded records. */
export function MessageBody({ message, stamp }: { message: ImMessage; stamp?: ReactNode }) {
  const tr = useTr()
  const { me } = useIm().messaging.signIn
  // Subscribed to rather than read once, so that the content is worked out again when the clock
  // moves and a message can become expired while it is on screen.
  const { now } = useStore(useVisit().mediaClock)
  const content = messageContent(message, now, tr)
  const mine = isOwnMessage(message, me)
  // The compiler can't see that the looked-up component and the content share a kind. They do,
  // because both come from the same content, and the cast rests on that.
  const Body = bodies[content.kind] as ComponentType<BodyProps<MessageContent['kind']>>
  const body = <Body content={content} message={message} mine={mine} stamp={stamp} />
  // Spread into the wrappers below, so a body drawn without one carries no mark.
  const quoted = isQuotable(message) ? { 'data-quote-body': 'im' } : {}
  if (isFramed(content)) {
    return (
      <div className={styles.bubble} data-mine={mine || undefined} dir="auto" {...quoted}>
        {body}
      </div>
    )
  }
  return content.kind === 'code' ? (
    <div className={styles.code} {...quoted}>
      {body}
    </div>
  ) : (
    body
  )
}

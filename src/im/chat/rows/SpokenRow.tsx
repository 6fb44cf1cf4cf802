/*
 * Puts together the row of a written message: selection circle, face, name line, bubble, quote,
 * hints, reactions and the line of its state. SpokenRow gathers what these parts share, such as
 * the name, whether the message is the user's own, and the selection, and passes it down. A folded
 * stack of pictures takes the place of the body and brings a deck that bubble and state line both
 * follow. Parts that need the relay's number wait until seq is above 0.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Deck } from '#media/deck/Deck.ts'
import { systemClock } from '#platform/clock.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import { parseFileBody } from '#shared/im/fileBodies.ts'
import { isMediaExpired } from '#shared/im/mediaExpiry.ts'
import { readQuote } from '#shared/im/quotes.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useConv, useVisit } from '../ChatContext.ts'
import { BackgroundWorkBadge } from '../colleagues/BackgroundWork.tsx'
import { isSelectable } from '../message/isSelectable.ts'
import { SelectionCircle } from '../selection/SelectionMarks.tsx'
import { AnsweredMessage } from './AnsweredMessage.tsx'
import { MessageBody } from './bodies/MessageBody.tsx'
import { StackBody } from './bodies/StackBody.tsx'
import { bubblePress } from './bubblePress.ts'
import { Face } from './Face.tsx'
import styles from './ImMessageRow.module.css'
import type { RowProps } from './ImMessageRow.tsx'
import { MetaLine } from './MetaLine.tsx'
import { Reactions } from './Reactions.tsx'
import { isOwnMessage } from './rowKind.ts'
import { SenderLine } from './SenderLine.tsx'
import { useResend } from './useResend.ts'
import { useWriterName } from './useWriterName.ts'
import { VoiceHint } from './VoiceHint.tsx'

/** A message that somebody wrote, with all that belongs to it. */
export function SpokenRow({ message, stack, work, isKeyEntry }: RowProps) {
  const tr = useTr()
  const { messaging } = useIm()
  const visit = useVisit()
  const isGroup = isGroupChat(useConv())
  const { local, seq } = message
  const isOwn = isOwnMessage(message, messaging.signIn.me)
  /** Nothing while no messages are being chosen. */
  const isChosen = useStore(visit.selection, ({ seqs }) => seqs?.has(seq))
  const name = useWriterName(message)
  const quote = readQuote(message.quote)
  // Taken from the visit's clock and not from the time of rendering, so the row changes by itself
  // once the file expires.
  const isExpired = useStore(visit.mediaClock, ({ now }) => isMediaExpired(message, now))
  // A voice message shows its state line inside the bubble, handed to MessageBody as `stamp`. Once
  // it has expired the line moves below the bubble, as with other messages.
  const hasOwnStamp = message.type === 'file' && !isExpired && parseFileBody(message.body)?.voice
  // Made once and kept for the life of the row; a new deck on each render would forget which
  // picture lies on top. StackBody turns it and MetaLine reads it, so deleting after a failure
  // hits the picture that shows.
  const [deck] = useState(() => new Deck(systemClock))
  // `isChosen` has three values: undefined while nothing is being selected, false for a row that
  // could be picked, true for a picked one. Testing for undefined keeps the unpicked rows in
  // selection mode too.
  const line = { isOwn, isSelecting: isChosen !== undefined }
  // Built once here and placed once, either in the bubble or under it, depending on `hasOwnStamp`.
  const meta = <MetaLine message={message} pile={stack && { stack, deck }} {...line} />
  // The bubble gets this only for a single message. In a stack several pictures may have failed,
  // and MetaLine's button sends those again together.
  const resend = useResend(message)
  return (
    <div
      className={styles.row}
      data-own={isOwn || undefined}
      data-chosen={isChosen || undefined}
      data-seq={seq || undefined}
      data-selectable={isSelectable(message) || undefined}
    >
      {isChosen !== undefined && <SelectionCircle message={message} isOn={isChosen} />}
      <Face message={message} name={name} isOwn={isOwn} isKeyEntry={isKeyEntry} />
      <div className={styles.body}>
        {!isOwn && (isGroup || message.agent) && (
          <SenderLine message={message} name={name} withModel>
            <BackgroundWorkBadge group={work} />
          </SenderLine>
        )}
        {/* biome-ignore lint/a11y/useSemanticElements: a message is no form */}
        <div
          role="group"
          aria-label={name}
          tabIndex={isKeyEntry ? 0 : -1}
          className={styles.bubble}
          data-bubble
          data-failed={local === 'failed' || undefined}
          {...bubblePress(visit, message, stack ? undefined : resend)}
        >
          {stack ? (
            <StackBody deck={deck} stack={stack} isOwn={isOwn} />
          ) : (
            <MessageBody message={message} stamp={hasOwnStamp ? meta : undefined} />
          )}
        </div>
        {quote && <AnsweredMessage message={message} quote={quote} />}
        {isOwn && message.quoteIntent === 'unknown' && (
          <p role="status" className={styles.hint}>
            {tr('暂时无法判断是否需要回复，请 @ 该同事')}
          </p>
        )}
        {isGroup && seq > 0 && <VoiceHint message={message} />}
        {seq > 0 && <Reactions seq={seq} />}
        {!hasOwnStamp && meta}
      </div>
    </div>
  )
}

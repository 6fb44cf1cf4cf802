/*
 * Decides how a turn that isn't the assistant's is shown. A stop becomes a divider line and a
 * machine's turn a note; what remains is drawn from its parts, with pictures and recordings above
 * the texts. A text that is seen is either a private chat message or an editable one, and their
 * receipt travels through ReceiptStateContext. The tests for stops and notes also serve isWritten,
 * so both must keep agreeing on what the user wrote.
 */
import { ReceiptStateContext } from '#agent/render/contexts.ts'
import { MessageImageDeck } from '#agent/render/media/MessageImageDeck.tsx'
import type { TranscriptMessageProps } from '#agent/render/TranscriptMessage.tsx'
import { useTr } from '#i18n/locale.ts'
import { isHiddenTextPart, isSuppressedTextPart } from '#shared/transcript/envelopes/machineText.ts'
import { machineTurnOf } from '#shared/transcript/envelopes/machineTurn.ts'
import { parsePrivateImMessage } from '#shared/transcript/envelopes/privateChat.ts'
import { stopReasonOf } from '#shared/transcript/runStops.ts'
import { imagesOf, type SessionMessage, type SessionMessagePart } from '#shared/transcript/sessionMessages.ts'
import { hasTranscriptionNote } from '#shared/transcript/transcriptionNotes.ts'
import { MachineTurnNote } from '../MachineTurnNote.tsx'
import { MessageMeta } from '../MessageMeta.tsx'
import { deliveryReceiptOf, receiptOf } from '../MessageReceipt.tsx'
import { DividerLine } from '../Notes.tsx'
import { quoteOf } from '../quoteLine.ts'
import { EditableUserMessage } from './EditableUserMessage.tsx'
import { ForwardedRecordMessage } from './ForwardedRecordMessage.tsx'
import { OwnBubble } from './OwnBubble.tsx'
import { OwnMessage } from './OwnMessage.tsx'
import { shownText } from './UserMessageText.tsx'
import { VoiceAttachment } from './VoiceAttachment.tsx'

/**
 * Only the first part is looked at. Without parts, or with another kind in front, there is no
 * note.
 */
function noteIn({ id, content: [first] }: SessionMessage) {
  const turn = first?.type === 'text' && machineTurnOf(first.text, id)
  return turn ? { turn, text: first.text } : undefined
}

/**
 * Other stop reasons don't count here, and such a message is drawn like any other.
 */
const isStop = (reason: string | undefined) => reason === 'user-stop' || reason === 'disconnect'

/** Whether the user has written it. */
export const isWritten = (message: SessionMessage) => !isStop(stopReasonOf(message)) && !noteIn(message)

/** A turn that isn't the assistant's: a message of the user, or a note that the computer put in its place. */
export function UserTurn({ message, part, canEdit = true, ...actions }: TranscriptMessageProps) {
  const tr = useTr()
  if (part === 'ops') return null
  const stop = stopReasonOf(message)
  if (isStop(stop)) return <DividerLine>{stop === 'user-stop' ? tr('已停止') : tr('已中断')}</DividerLine>
  const note = noteIn(message)
  if (note) {
    const { compaction } = message
    return <MachineTurnNote {...note} compaction={compaction} receipt={deliveryReceiptOf(message)} />
  }
  // The handler given after the spread replaces the one within it. Without it, EditableUserMessage
  // finds nothing editable and offers no editing.
  return (
    <ReceiptStateContext value={message.isUnsent ? undefined : receiptOf(message)}>
      <OwnParts message={message} {...actions} onEditResend={canEdit ? actions.onEditResend : undefined} />
    </ReceiptStateContext>
  )
}

/** Pictures and speech stand above the words. */
function OwnParts({ message, running, onEditResend, onQuote }: TranscriptMessageProps) {
  const { id, content, createdAt } = message
  // Hidden pictures are neither drawn nor counted as something that could be sent without words.
  const images = imagesOf(message).filter(({ hidden }) => !hidden)
  const recordings = content.filter((part) => part.type === 'audio')
  const hasAudio = recordings.length > 0
  const words = content.flatMap((part, index) => {
    if (part.type !== 'text' || isUnseen(part, hasAudio)) return []
    // The index counts all parts, not just those shown: picture, text, recording, text give the
    // keys 1 and 3.
    const key = index
    // One recording anywhere in the message makes shownText cut the transcription note from each
    // of its texts.
    const privately = parsePrivateImMessage(shownText({ text: part.text, hasAudio }), id)
    if (privately) {
      return (
        <ForwardedRecordMessage
          key={key}
          message={privately}
          footer={(text) => (
            <MessageMeta
              createdAt={createdAt}
              text={text}
              forwarded={{ text }}
              onQuote={onQuote && text ? () => onQuote(quoteOf('user', text)) : undefined}
            />
          )}
        />
      )
    }
    // With a picture or a recording there is something left to send even when all words are
    // deleted.
    return (
      <EditableUserMessage
        key={key}
        id={id}
        text={part.text}
        hasAudio={hasAudio}
        createdAt={createdAt}
        allowEmpty={images.length > 0 || hasAudio}
        running={running}
        onEditResend={onEditResend}
        onQuote={onQuote}
      />
    )
  })
  // Tested after the words are built, because unseen texts and hidden pictures can leave a message
  // with content but nothing to show.
  if (!images.length && !hasAudio && !words.length) return null
  // Without words the line below hangs on the pictures or recordings alone, and offers neither
  // editing nor quoting.
  return (
    <OwnMessage>
      <MessageImageDeck images={images} mine />
      {recordings.map((audio) => (
        <OwnBubble key={audio.source}>
          <VoiceAttachment audio={audio} />
        </OwnBubble>
      ))}
      {words.length > 0 ? (
        words
      ) : (
        <MessageMeta createdAt={createdAt} text="" forwarded={{ text: '', images }} />
      )}
    </OwnMessage>
  )
}

/** Dictated words are seen, although the note above them is for the assistant. */
function isUnseen(part: Extract<SessionMessagePart, { type: 'text' }>, hasAudio: boolean) {
  // With a recording present a note doesn't count as dictation. Without one, a text with a note
  // skips the second test below, so only isHiddenTextPart can keep it from being shown.
  const isDictated = !hasAudio && hasTranscriptionNote(part.text)
  return isHiddenTextPart(part) || (!isDictated && isSuppressedTextPart(part))
}

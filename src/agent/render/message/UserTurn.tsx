/*
 * Decides what stands for a turn that isn't the assistant's. A stop becomes a divider, a
 * recognized machine text a note, and what remains is drawn part by part as the user's message.
 * The checks run in that order, and each returns at once. The receipt is provided through a
 * context, which MessageMeta reads further down.
 */
import { useTr } from '#i18n/locale.ts'
import { isHiddenTextPart, isSuppressedTextPart } from '#shared/transcript/machineText.ts'
import { machineTurnOf } from '#shared/transcript/machineTurn.ts'
import { parsePrivateImMessage } from '#shared/transcript/privateChat.ts'
import { stopReasonOf } from '#shared/transcript/runStops.ts'
import type { SessionMessagePart } from '#shared/transcript/sessionMessages.ts'
import { hasTranscriptionNote } from '#shared/transcript/transcriptionNotes.ts'
import { ChatImage } from '../ChatImage.tsx'
import { ReceiptStateContext } from '../contexts.ts'
import type { TranscriptMessageProps } from '../TranscriptMessage.tsx'
import { AudioNote } from './AudioNote.tsx'
import { MachineTurnNote } from './MachineTurnNote.tsx'
import { MessageMeta } from './MessageMeta.tsx'
import { receiptOf } from './MessageReceipt.tsx'
import styles from './message.module.css'
import { DividerLine } from './Notes.tsx'
import { PrivateMessage } from './PrivateMessage.tsx'
import { quoteOf } from './quoteLine.ts'
import { UserMessage } from './UserMessage.tsx'
import { shownText } from './UserText.tsx'

/** A turn that isn't the assistant's: a message of the user, or a note that the computer put in its place. */
export function UserTurn({ message, part, canEdit = true, ...actions }: TranscriptMessageProps) {
  const tr = useTr()
  if (part === 'ops') return null
  const [first] = message.content
  const stop = stopReasonOf(message)
  if (stop === 'user-stop' || stop === 'disconnect') {
    return <DividerLine>{stop === 'user-stop' ? tr('已停止') : tr('已中断')}</DividerLine>
  }
  if (first?.type === 'text') {
    // Only the first part is examined, and a match replaces the whole message, later parts
    // included.
    const turn = machineTurnOf(first.text, message.id)
    if (turn) return <MachineTurnNote turn={turn} text={first.text} compaction={message.compaction} />
  }
  // onEditResend stands after the spread actions, so that canEdit being false overrides the
  // handler among them.
  return (
    <ReceiptStateContext value={receiptOf(message)}>
      <OwnParts message={message} {...actions} onEditResend={canEdit ? actions.onEditResend : undefined} />
    </ReceiptStateContext>
  )
}

/** Pictures and speech stand above the words. */
const inOrder = (parts: readonly SessionMessagePart[]) => [
  ...parts.filter(({ type }) => type === 'image' || type === 'audio'),
  ...parts.filter(({ type }) => type !== 'image' && type !== 'audio'),
]

function OwnParts({ message, running, onEditResend, onQuote }: TranscriptMessageProps) {
  const { id, content, createdAt } = message
  // Looked up over the whole message, because speech and its words are separate parts and each
  // text part must know of it.
  const hasAudio = content.some(({ type }) => type === 'audio')
  const hasImages = content.some(({ type }) => type === 'image')
  // Keys follow the drawn order: a text followed by a picture gives the picture key 0 and the text
  // key 1.
  const drawn = inOrder(content).map((part, index) => {
    const key = index
    if (part.type === 'image') return !part.hidden && <ChatImage key={key} img={part} />
    if (part.type === 'audio') return <AudioNote key={key} audio={part} />
    if (part.type !== 'text' || isUnseen(part, hasAudio)) return null
    // The markers are removed before parsing. UserMessage below gets the part's text as stored,
    // since resending an edit needs the original.
    const privately = parsePrivateImMessage(shownText({ text: part.text, hasAudio }), id)
    if (privately) {
      return (
        <PrivateMessage
          key={key}
          message={privately}
          footer={(text) => (
            <MessageMeta
              createdAt={createdAt}
              text={text}
              onQuote={onQuote && text ? () => onQuote(quoteOf('user', text)) : undefined}
            />
          )}
        />
      )
    }
    return (
      <UserMessage
        key={key}
        id={id}
        text={part.text}
        hasAudio={hasAudio}
        createdAt={createdAt}
        allowEmpty={hasImages || hasAudio}
        running={running}
        onEditResend={onEditResend}
        onQuote={onQuote}
      />
    )
  })
  // Hidden pictures and unseen texts left false or null, so a message made only of these gets no
  // empty wrapper.
  return drawn.some(Boolean) && <div className={styles.mine}>{drawn}</div>
}

/** Dictated words are seen, although the note above them is for the assistant. */
function isUnseen(part: Extract<SessionMessagePart, { type: 'text' }>, hasAudio: boolean) {
  // A note counts as dictation only when no audio part is there. Dictation escapes the suppression
  // check but not the hidden one: a hidden part stays unseen either way.
  const isDictated = !hasAudio && hasTranscriptionNote(part.text)
  return isHiddenTextPart(part) || (!isDictated && isSuppressedTextPart(part))
}

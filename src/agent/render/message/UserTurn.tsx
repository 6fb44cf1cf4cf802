import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import {
  isContinuationSummary,
  isHiddenTextPart,
  isSuppressedTextPart,
} from '#shared/transcript/machineText.ts'
import { stopReasonOf } from '#shared/transcript/runStops.ts'
import type { SessionMessage, SessionMessagePart } from '#shared/transcript/sessionMessages.ts'
import { hasTranscriptionNote } from '#shared/transcript/transcriptionNotes.ts'
import { ChatImage } from '../ChatImage.tsx'
import { ReceiptStateContext } from '../contexts.ts'
import type { TranscriptMessageProps } from '../TranscriptMessage.tsx'
import { AudioNote } from './AudioNote.tsx'
import { backgroundEndNotice } from './backgroundEndNotice.ts'
import { shownReceiptOf } from './MessageReceipt.tsx'
import { machineNote } from './machineNote.ts'
import styles from './message.module.css'
import { DividerLine, NoteCard } from './Notes.tsx'
import { UserMessage } from './UserMessage.tsx'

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
    if (isContinuationSummary(first.text)) return <Compacted message={message} />
    const note = machineNote(first.text)
    if (note) return <NoteCard {...note} title={tr(note.title)} />
    const notice = backgroundEndNotice(first.text, tr)
    if (notice) return <DividerLine>{notice}</DividerLine>
  }
  return (
    <ReceiptStateContext value={shownReceiptOf(message)}>
      <OwnParts message={message} {...actions} onEditResend={canEdit ? actions.onEditResend : undefined} />
    </ReceiptStateContext>
  )
}

function Compacted({ message: { compaction } }: { message: SessionMessage }) {
  const tr = useTr()
  const thousands = (tokens: number) => Math.round(tokens / 1000)
  return (
    <DividerLine>
      ♻️ {tr('已压缩较早的上下文')}
      {compaction &&
        fillPlaceholders(tr('（约 {a}k → {b}k tokens）'), {
          a: thousands(compaction.tokensBefore),
          b: thousands(compaction.tokensAfter),
        })}
    </DividerLine>
  )
}

/** Pictures and speech stand above the words. */
const inOrder = (parts: readonly SessionMessagePart[]) => [
  ...parts.filter(({ type }) => type === 'image' || type === 'audio'),
  ...parts.filter(({ type }) => type !== 'image' && type !== 'audio'),
]

function OwnParts({ message, onEditResend, onQuote, onForward }: TranscriptMessageProps) {
  const { id, content, createdAt } = message
  const hasAudio = content.some(({ type }) => type === 'audio')
  const hasImages = content.some(({ type }) => type === 'image')
  const drawn = inOrder(content).map((part, index) => {
    const key = index
    if (part.type === 'image') return !part.hidden && <ChatImage key={key} img={part} />
    if (part.type === 'audio') return <AudioNote key={key} audio={part} />
    if (part.type !== 'text' || isUnseen(part, hasAudio)) return null
    return (
      <UserMessage
        key={key}
        id={id}
        text={part.text}
        hasAudio={hasAudio}
        createdAt={createdAt}
        allowEmpty={hasImages || hasAudio}
        onEditResend={onEditResend}
        onQuote={onQuote}
        onForward={onForward}
      />
    )
  })
  return drawn.some(Boolean) && <div className={styles.mine}>{drawn}</div>
}

/** Dictated words are seen, although the note above them is for the assistant. */
function isUnseen(part: Extract<SessionMessagePart, { type: 'text' }>, hasAudio: boolean) {
  if (!hasAudio && hasTranscriptionNote(part.text)) return isHiddenTextPart(part)
  return isSuppressedTextPart(part)
}

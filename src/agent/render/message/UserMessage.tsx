import { type ReactNode, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { stripMailCredentialMarkers } from '#shared/mail/credentialRedaction.ts'
import { extractLocations } from '#shared/text/locationBlocks.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { type Quote, quoteSnippet } from '#shared/transcript/quotes.ts'
import { readableMessageText } from '#shared/transcript/readableText.ts'
import { cutAtTranscriptionNote, stripTranscriptionNote } from '#shared/transcript/transcriptionNotes.ts'
import { LongText } from '#ui/LongText.tsx'
import type { ForwardedPiece } from '../TranscriptMessage.tsx'
import { FileLine } from './FileLine.tsx'
import { MessageEditor } from './MessageEditor.tsx'
import { MessageMeta } from './MessageMeta.tsx'
import styles from './message.module.css'
import { PlaceLine } from './PlaceLine.tsx'
import { QuoteBar } from './QuoteBar.tsx'
import { editableText, resentText } from './resentText.ts'

/** What people say, in a bubble at their side. */
export const OwnBubble = ({ children }: { children: ReactNode }) => (
  <div className={styles.own}>{children}</div>
)

interface TextProps {
  id: string
  text: string
  /** The words were spoken; a note below them is for the assistant alone. */
  hasAudio?: boolean
  /** Text that is selected here can be quoted. */
  selectable?: boolean
}

const withoutNote = ({ text, hasAudio }: TextProps) =>
  stripMailCredentialMarkers(hasAudio ? cutAtTranscriptionNote(text) : stripTranscriptionNote(text))

/** The text of a user without the markers that the app writes into it. */
export function UserText(props: TextProps) {
  const tr = useTr()
  const { text, files, quote } = readableMessageText(withoutNote(props), props.id)
  const { body, locations } = extractLocations(text)
  const words = body.trim()
  return (
    <>
      {(quote || words) && (
        <OwnBubble>
          <QuoteBar quote={quote} />
          {words && (
            <div className={styles.plain} dir="auto" data-quote-body={props.selectable ? 'user' : undefined}>
              <LongText text={words} tr={tr} />
            </div>
          )}
        </OwnBubble>
      )}
      {locations.map((location) => (
        <PlaceLine key={`${location.lat},${location.lng}`} location={location} />
      ))}
      {files.map((file, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a message may carry a file twice
        <FileLine key={index} entry={file} />
      ))}
    </>
  )
}

interface Props extends TextProps {
  createdAt?: number
  /** The message may be sent without words, since it carries something else. */
  allowEmpty?: boolean
  onEditResend?: (messageId: string, text: string) => void
  onQuote?: (quote: Quote) => void
  onForward?: (piece: ForwardedPiece) => void
}

/** A stored message of the user, which can be written anew and sent again. */
export function UserMessage(props: Props) {
  const {
    id,
    text,
    hasAudio = false,
    createdAt,
    allowEmpty = false,
    onEditResend,
    onQuote,
    onForward,
  } = props
  const [isEditing, setIsEditing] = useState(false)
  const editable = id && onEditResend ? editableText(text, hasAudio) : undefined
  // A run that begins ends the editing: later the editor would draw the reader back to it.
  if (isEditing && editable === undefined) setIsEditing(false)
  const { text: readable, quote } = readableMessageText(withoutNote(props), id)
  const quotable = isBlank(readable) ? (quote?.text ?? '') : readable

  if (isEditing && editable !== undefined) {
    return (
      <MessageEditor
        text={editable}
        quote={quote}
        allowEmpty={allowEmpty || quote !== undefined}
        onCancel={() => setIsEditing(false)}
        onSend={(edited) => {
          setIsEditing(false)
          onEditResend?.(id, resentText(text, edited, hasAudio))
        }}
      />
    )
  }
  return (
    <>
      <UserText {...props} selectable={onQuote !== undefined} />
      <MessageMeta
        createdAt={createdAt}
        text={readable}
        onEdit={editable === undefined ? undefined : () => setIsEditing(true)}
        onQuote={
          onQuote && !isBlank(quotable)
            ? () => onQuote({ role: 'user', text: quoteSnippet(quotable) })
            : undefined
        }
        onForward={onForward && (() => onForward({ text: readable, role: 'user' }))}
      />
    </>
  )
}

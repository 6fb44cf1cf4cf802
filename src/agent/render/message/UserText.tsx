import { useTr } from '#i18n/locale.ts'
import { stripMailCredentialMarkers } from '#shared/mail/credentialRedaction.ts'
import { extractLocations } from '#shared/text/locationBlocks.ts'
import { parsePrivateImMessage } from '#shared/transcript/privateChat.ts'
import { readableMessageText } from '#shared/transcript/readableText.ts'
import { cutAtTranscriptionNote, stripTranscriptionNote } from '#shared/transcript/transcriptionNotes.ts'
import { LongText } from '#ui/LongText.tsx'
import { FileLine } from './FileLine.tsx'
import styles from './message.module.css'
import { OwnBubble } from './OwnBubble.tsx'
import { PlaceLine } from './PlaceLine.tsx'
import { PrivateMessage } from './PrivateMessage.tsx'
import { QuoteBar } from './QuoteBar.tsx'

export interface TextProps {
  id: string
  text: string
  /** The words were spoken; a note below them is for the assistant alone. */
  hasAudio?: boolean
  /** Text that is selected here can be quoted. */
  selectable?: boolean
}

/** The text without what is for the assistant alone, and without passwords. */
export const shownText = ({ text, hasAudio }: Pick<TextProps, 'text' | 'hasAudio'>) =>
  stripMailCredentialMarkers(hasAudio ? cutAtTranscriptionNote(text) : stripTranscriptionNote(text))

/** The text of a user without the markers that the app writes into it. */
export function UserText(props: TextProps) {
  const { id, selectable } = props
  const tr = useTr()
  const privately = parsePrivateImMessage(shownText(props), id)
  if (privately) return <PrivateMessage message={privately} />
  const { text, files, quote } = readableMessageText(shownText(props), id)
  const { body, locations } = extractLocations(text)
  const words = body.trim()
  return (
    <>
      {(quote || words) && (
        <OwnBubble>
          <QuoteBar quote={quote} />
          {words && (
            <div className={styles.plain} dir="auto" data-quote-body={selectable ? 'user' : undefined}>
              <LongText text={words} tr={tr} />
            </div>
          )}
        </OwnBubble>
      )}
      {locations.map((location, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a message may name a place twice
        <PlaceLine key={index} location={location} />
      ))}
      {files.map((file, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a message may carry a file twice
        <FileLine key={index} entry={file} />
      ))}
    </>
  )
}

import { AttachmentCardStack } from '#agent/render/attachments/AttachmentCardStack.tsx'
import { QueueBatchCard } from '#composer/quotes/QueueBatchCard.tsx'
import { useTr } from '#i18n/locale.ts'
import { PlaceCard } from '#location/maps/PlaceCard.tsx'
import { parsePrivateImMessage } from '#shared/transcript/envelopes/privateChat.ts'
import { cutAtTranscriptionNote } from '#shared/transcript/transcriptionNotes.ts'
import { wordsForPeople } from '#shared/transcript/wordsForPeople.ts'
import { LongText } from '#ui/texts/LongText.tsx'
import { ForwardedLetterCard } from '../ForwardedLetterCard.tsx'
import styles from '../message.module.css'
import { QuoteBar } from '../QuoteBar.tsx'
import { ForwardedRecordMessage } from './ForwardedRecordMessage.tsx'
import { OwnBubble } from './OwnBubble.tsx'
import { readUserPieces, type UserPieces } from './userPieces.ts'

export interface TextProps {
  id: string
  text: string
  /** The words were spoken; a note below them is for the assistant alone. */
  hasAudio?: boolean
}

/** The text without what is for the assistant alone, and without passwords. */
export const shownText = ({ text, hasAudio }: Pick<TextProps, 'text' | 'hasAudio'>) =>
  wordsForPeople(hasAudio ? cutAtTranscriptionNote(text) : text)

/** The text of a user without the markers that the app writes into it. */
export function UserMessageText(props: TextProps) {
  const privately = parsePrivateImMessage(shownText(props), props.id)
  if (privately) return <ForwardedRecordMessage message={privately} />
  const pieces = readUserPieces(shownText(props))
  return (
    <>
      <UserEnclosures {...pieces} />
      <UserWords {...pieces} />
    </>
  )
}

/** What stands above the words: places, files, and messages of others that are passed on. */
export const UserEnclosures = ({ forward, locations, files }: UserPieces) => (
  <>
    {locations.map((location, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a message may name a place twice
      <PlaceCard key={index} place={location} />
    ))}
    {forward && <ForwardedLetterCard letter={forward} />}
    <AttachmentCardStack entries={files} />
  </>
)

interface WordsProps extends UserPieces {
  selectable?: boolean
  onEdit?: () => void
}

export function UserWords({ quote, batch, words, selectable, onEdit }: WordsProps) {
  const tr = useTr()
  if (!quote && !batch && !words) return null
  return (
    <OwnBubble onEdit={onEdit}>
      <QuoteBar quote={quote} />
      {batch && <QueueBatchCard batch={batch} drawItem={(text) => <BatchedMessage text={text} />} />}
      {words && (
        <div className={styles.plain} dir="auto" data-quote-body={selectable ? 'user' : undefined}>
          <LongText text={words} tr={tr} />
        </div>
      )}
    </OwnBubble>
  )
}

function BatchedMessage({ text }: { text: string }) {
  const { quote, words, ...others } = readUserPieces(text)
  return (
    <>
      <QuoteBar quote={quote} />
      <div className={styles.plain}>{words}</div>
      <UserEnclosures {...others} words="" />
    </>
  )
}

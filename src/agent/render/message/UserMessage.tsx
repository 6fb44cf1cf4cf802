import { type ReactNode, useContext } from 'react'
import { useTr } from '#i18n/locale.ts'
import { extractLocations } from '#shared/text/locationBlocks.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { quoteSnippet, type Quote } from '#shared/transcript/quotes.ts'
import { readableMessageText } from '#shared/transcript/readableText.ts'
import { LongText } from '#ui/LongText.tsx'
import { ReceiptStateContext } from '../contexts.ts'
import { FileLine } from './FileLine.tsx'
import styles from './message.module.css'
import { PlaceLine } from './PlaceLine.tsx'
import { QuoteBar } from './QuoteBar.tsx'

/** What people said, at the side of the one who reads it. */
export const OwnBubble = ({ children }: { children: ReactNode }) => <div className={styles.own}>{children}</div>

/** The text of a user without the markers that the app writes into it. */
export function UserText({ id, text, selectable }: { id: string; text: string; selectable?: boolean }) {
  const tr = useTr()
  const { text: readable, files, quote } = readableMessageText(text, id)
  const { body, locations } = extractLocations(readable)
  const words = body.trim()
  return (
    <>
      {(quote || words) && (
        <OwnBubble>
          <QuoteBar quote={quote} />
          <div className={styles.plain} data-quote-body={selectable ? 'user' : undefined}>
            {words && <LongText text={words} tr={tr} />}
          </div>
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

/** What a quote of the message holds; nothing for a message without words. */
export function quotableText(id: string, text: string): Quote | undefined {
  const { text: readable, quote } = readableMessageText(text, id)
  const words = isBlank(readable) ? (quote?.text ?? '') : readable
  return isBlank(words) ? undefined : { role: 'user', text: quoteSnippet(words) }
}

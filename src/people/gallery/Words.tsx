/*
 * Shows both ways of selecting text in a thread. A double click in the first bubble looks up the
 * nearest word and puts a selection source into state; while that is set, the overlay takes the
 * place of the usual toolbar, and closing it brings the toolbar back. Both report the text they
 * would quote as a toast.
 */
import { useRef, useState } from 'react'
import { showToast } from '#ui/layers/toast.ts'
import { InlineLink } from '#ui/links/InlineLink.tsx'
import { SelectionToolbar } from '#ui/selection/SelectionToolbar.tsx'
import { type WordSelectionSource, wordSelectionSource } from '#ui/selection/WordSelection.ts'
import { WordSelectionOverlay } from '#ui/selection/WordSelectionOverlay.tsx'
import { nearestWordRange } from '#ui/selection/wordRanges.ts'
import styles from './Gallery.module.css'

/** Two messages: words of the first are picked with a double click, the second is selected as usual. */
export function Words() {
  const thread = useRef<HTMLDivElement>(null)
  const body = useRef<HTMLDivElement>(null)
  const [source, setSource] = useState<WordSelectionSource>()
  // The element isn't needed here, so one function serves for quoting and for adding a result.
  const quote = (_: HTMLElement, text: string) => void showToast(text)
  return (
    <div ref={thread} className={styles.thread}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a sample */}
      <div
        className={styles.bubble}
        data-seq="1"
        onDoubleClick={({ clientX, clientY }) => {
          // The ref is filled by the time a click can arrive. Without a word near the pointer the
          // source stays as it was.
          const word = nearestWordRange(body.current!, clientX, clientY)
          if (word) setSource(wordSelectionSource(body.current!, word, 1, ''))
        }}
      >
        <div ref={body} data-quote-body="im">
          结算页的草图我改了一版：按钮移到最下面，优惠券收成一行，点开再选。周五下班前大家看一眼{' '}
          <InlineLink href="https://example.org/draft">草图</InlineLink>，没意见就交给开发。
        </div>
      </div>
      <div className={styles.bubble} data-quote-body="assistant">
        The button moves to the bottom, and the coupons fit into one line. Have a look before Friday.
      </div>
      {source ? (
        <WordSelectionOverlay
          source={source}
          thread={thread}
          onClose={() => setSource(undefined)}
          onQuote={quote}
          onAddResult={quote}
        />
      ) : (
        <SelectionToolbar thread={thread} onQuote={quote} />
      )}
    </div>
  )
}

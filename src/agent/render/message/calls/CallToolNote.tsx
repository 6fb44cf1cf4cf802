/*
 * Draws a card for plain words from a call, with no question or snippets to set apart. The text is
 * first brought to one line, and that line decides whether the card can fold. The state only
 * switches the data-folded attribute and the button's label, so the full text is in the page even
 * while folded.
 */
import { useContext, useState } from 'react'
import { ColleagueSessionContext, type ReceiptState } from '#agent/render/contexts.ts'
import { transcriptPreviewChars } from '#calls/engine/callRecord.ts'
import { useTr } from '#i18n/locale.ts'
import { oneLine } from '#shared/text/whitespace.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { MessageReceipt } from '../MessageReceipt.tsx'
import styles from './calls.module.css'
import { FoldButton } from './FoldButton.tsx'

interface Props {
  text: string
  receipt?: ReceiptState
}

/** What a call handed to the assistant in words that say nothing more of the call. */
export function CallToolNote({ text, receipt }: Props) {
  const tr = useTr()
  // Changes the heading and nothing else.
  const isColleague = useContext(ColleagueSessionContext)
  const [isOpen, setIsOpen] = useState(false)
  const line = oneLine(text)
  // Measured on the joined line, not on the raw text. A line of exactly the limit stays open and
  // gets no button; one character more folds it.
  const isLong = line.length > transcriptPreviewChars
  return (
    <section className={styles.card}>
      <header className={styles.head}>
        <Icon name="phone" size={18} full />
        <h3>{tr(isColleague ? '通话中 · 问同事' : '通话中 · 电话任务')}</h3>
      </header>
      <p className={styles.words} data-folded={(isLong && !isOpen) || undefined}>
        {line}
      </p>
      {isLong && <FoldButton label={tr(isOpen ? '收起' : '展开')} isOpen={isOpen} onToggle={setIsOpen} />}
      {receipt && (
        <p className={styles.receipt}>
          <MessageReceipt state={receipt} />
        </p>
      )}
    </section>
  )
}

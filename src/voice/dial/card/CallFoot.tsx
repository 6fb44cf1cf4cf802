/*
 * Draws the foot of a call card: a toggle, an optional note, and the details that the toggle
 * opens. The details hold either the full summary of a directly placed call or the rows of the
 * brief, followed by the transcript; whatever the card already shows above is left out. The open
 * state lives here, so it is lost when the card is unmounted.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { callCardTexts as texts } from '../dialTexts.ts'
import { OutboundCallSummary } from '../OutboundCallSummary.tsx'
import { CallTranscriptLines } from './CallTranscript.tsx'
import styles from './callCard.module.css'
import { DetailsToggle } from './DetailsToggle.tsx'
import type { OutboundCallCardView } from './outboundCallCardModel.ts'

interface Props {
  view: OutboundCallCardView
  /** The card shows the conversation above. */
  hasWindow: boolean
  /** It shows there, too, what the user would have been asked. */
  hasSummary: boolean
  note?: string | undefined
}

/** What the call was about and, when it isn't shown above, what was said: for whoever asks for it. */
export function CallFoot({ view, hasWindow, hasSummary, note }: Props) {
  const tr = useTr()
  const [isOpen, setIsOpen] = useState(false)
  const { direct, brief, transcript } = view
  const lines = hasWindow ? [] : transcript
  // For a direct call the brief rows don't count, as they aren't drawn in that case. With nothing
  // to unfold, the note stands alone, and without a note nothing is rendered.
  const isExpandable = (direct ? !hasSummary : brief.length > 0) || lines.length > 0
  if (!isExpandable && !note) return null
  // Beside a visible conversation the label stays the same whether open or closed, and lines is
  // empty, so no count follows. Otherwise a closed foot with one line reads 查看详情 · 通话记录 1.
  const label = [
    tr(hasWindow ? texts.brief : isOpen ? '收起详情' : '查看详情'),
    lines.length > 0 && `${tr(texts.transcript)} ${lines.length}`,
  ]
  return (
    <>
      <div className={styles.foot}>
        {isExpandable && (
          <DetailsToggle label={label.filter(Boolean).join(' · ')} isOpen={isOpen} onToggle={setIsOpen} />
        )}
        {note && <p>{tr(note)}</p>}
      </div>
      {isExpandable && isOpen && (
        <div className={styles.details}>
          {direct && !hasSummary && <OutboundCallSummary view={direct.summary} only={direct.call} direct />}
          {!direct && brief.length > 0 && (
            <dl className={styles.rows}>
              {brief.map(({ label, text }) => (
                <div key={label}>
                  <dt>{tr(label)}</dt>
                  <dd>{text}</dd>
                </div>
              ))}
            </dl>
          )}
          {lines.length > 0 && <CallTranscriptLines lines={lines} final={view.final !== false} />}
        </div>
      )}
    </>
  )
}

/*
 * Shows a text as Markdown and, past a length limit, folds it behind a toggle.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { AssistantMarkdown } from '#markdown/AssistantMarkdown.tsx'
import { colleagueMarkClampChars } from '#shared/transcript/envelopes/envelopes.ts'
import styles from './marks.module.css'

/** What the mark of a message has to say; of a long one the beginning. */
export function MarkBody({ text }: { text: string }) {
  const tr = useTr()
  const [isOpen, setIsOpen] = useState(false)
  // A text of exactly the limit stays unfolded. Folding only sets an attribute for the styles; the
  // whole text is rendered either way.
  const isLong = text.length > colleagueMarkClampChars
  // Stands after the hooks, which React needs called in the same order on every render.
  if (!text) return null
  return (
    <>
      <div className={styles.body} data-folded={(isLong && !isOpen) || undefined}>
        <AssistantMarkdown text={text} />
      </div>
      {isLong && (
        <button
          type="button"
          className={styles.toggle}
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          {tr(isOpen ? '收起' : '展开全文')}
        </button>
      )}
    </>
  )
}

/*
 * Draws the card of one request made during a call: an optional chip built from the header, the
 * question, the lines said before it and, when one is passed, the receipt. The component holds a
 * single piece of state, whether the snippets are unfolded. FoldButton hands the next value to
 * setIsOpen, and the following render cuts the list anew.
 */
import { useState } from 'react'
import type { ReceiptState } from '#agent/render/contexts.ts'
import { useTr } from '#i18n/locale.ts'
import type { CallTaskPrompt } from '#shared/calls/taskPrompts.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { MessageReceipt } from '../MessageReceipt.tsx'
import { CallLines } from './CallLines.tsx'
import styles from './calls.module.css'
import { callTaskChip } from './callTaskChip.ts'
import { FoldButton } from './FoldButton.tsx'

const callTaskSnippetsShown = 2

interface Props {
  task: CallTaskPrompt
  receipt?: ReceiptState
}

/** What somebody asked for during a call, with what was said just before. */
export function CallTaskCard({ task: { question, snippets, header }, receipt }: Props) {
  const tr = useTr()
  const [isOpen, setIsOpen] = useState(false)
  // A negative start counts from the end, so the lines nearest the request stay: of five snippets
  // the fourth and fifth are shown. Two or fewer come through whole, and then the button isn't
  // drawn either. The constant can't be 0 for "show none", since slice(-0) returns the whole list.
  const shown = isOpen ? snippets : snippets.slice(-callTaskSnippetsShown)
  return (
    <section className={styles.card}>
      <header className={styles.head}>
        <Icon name="phone" size={18} full />
        <h3>{tr('电话任务')}</h3>
        {header && <Tag>{callTaskChip(header, tr)}</Tag>}
      </header>
      <p className={styles.words}>{question}</p>
      {snippets.length > 0 && (
        <div className={styles.snippets}>
          <h4>{tr('通话片段')}</h4>
          <CallLines
            lines={shown.map(({ role, text, truncated }) => ({
              who: role === 'user' ? tr('你') : 'AI',
              text: truncated ? `${text}…` : text,
            }))}
          />
          {snippets.length > callTaskSnippetsShown && (
            <FoldButton
              label={isOpen ? tr('收起') : `${tr('展开')} (${snippets.length})`}
              isOpen={isOpen}
              onToggle={setIsOpen}
            />
          )}
        </div>
      )}
      {receipt && (
        <p className={styles.receipt}>
          <MessageReceipt state={receipt} />
        </p>
      )}
    </section>
  )
}

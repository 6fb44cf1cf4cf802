/*
 * Shows a suggested sentence in its head row while folded, or in a paragraph below while open. The
 * toggle changes only local state; taking the sentence over is left to onAccept. Both buttons hand
 * their mouse-down to preventButtonFocusSteal before the click comes.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { preventButtonFocusSteal } from '../preventButtonFocusSteal.ts'
import styles from './NextSentenceSuggestion.module.css'

interface Props {
  text: string
  onAccept: () => void
}

/** Offers what the user may want to say next, above the field. */
export function NextSentenceSuggestion({ text, onAccept }: Props) {
  const tr = useTr()
  const [expanded, setExpanded] = useState<string>()
  // The state holds the text that was opened, not a flag, so a new suggestion starts folded
  // without an effect: after "A" was opened, "B" gives false.
  const isOpen = expanded === text
  return (
    <div ref={ignoreEarlyTaps} className={styles.suggestion}>
      <div className={styles.head}>
        <button
          type="button"
          className={styles.toggle}
          aria-label={tr(isOpen ? '收起下一句建议' : '展开下一句建议')}
          aria-expanded={isOpen}
          onMouseDown={preventButtonFocusSteal}
          onClick={() => setExpanded(isOpen ? undefined : text)}
        >
          <Icon name="sparkles" size={14} full />
          <span className={styles.name}>{tr('建议')}</span>
          {!isOpen && <span className={styles.line}>{text}</span>}
          <span className={styles.action}>{tr(isOpen ? '收起' : '展开')}</span>
        </button>
        <Button size="small" onMouseDown={preventButtonFocusSteal} onClick={onAccept}>
          {tr('填入')}
        </Button>
      </div>
      {isOpen && <p className={styles.text}>{text}</p>}
    </div>
  )
}

import type { ReactNode, Ref } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import styles from './ComposerCard.module.css'
import { preventButtonFocusSteal } from './preventButtonFocusSteal.ts'

interface CardProps {
  cardRef?: Ref<HTMLDivElement>
  /** It stands on a larger card, together with something else. */
  joined?: boolean
  tray?: ReactNode
  children: ReactNode
}

/** Holds the row with the field, and above it whatever goes along with the text. */
export const ComposerCard = ({ cardRef, joined, tray, children }: CardProps) => (
  <div ref={cardRef} className={`composer-card ${styles.card}`} data-joined={joined || undefined}>
    {tray}
    <div className={styles.draft}>{children}</div>
  </div>
)

/** The field with its buttons. */
export const ComposerRow = ({ children }: { children: ReactNode }) => (
  <div className={styles.row}>{children}</div>
)

interface SendProps {
  disabled?: boolean
  onPress: () => void
  label?: string
  /** What the press does, in more words. */
  title?: string
}

export function ComposerSendButton({ disabled, label, title, onPress }: SendProps) {
  const tr = useTr()
  return (
    <button
      type="button"
      className={styles.send}
      title={title}
      data-once
      aria-label={label ?? tr('发送')}
      disabled={disabled}
      onMouseDown={preventButtonFocusSteal}
      onClick={onPress}
    >
      <Icon name="arrowUp" size={22} full />
    </button>
  )
}

export function ComposerStopButton({ onPress }: { onPress: () => void }) {
  const tr = useTr()
  return (
    <button
      type="button"
      className={styles.stop}
      aria-label={tr('停止')}
      onMouseDown={preventButtonFocusSteal}
      onClick={onPress}
    >
      <Icon name="stop" size={16} full />
    </button>
  )
}

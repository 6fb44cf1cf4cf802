import { type ReactNode, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Glyph } from '#ui/icons/Glyph.tsx'
import { Icon } from '#ui/icons/Icon.tsx'
import styles from './QueueBatchCard.module.css'

/** Messages that were written while the assistant was busy, and reached it as one. */
interface QueuedBatch {
  count: number
  /** As they were written, in their order. */
  items: readonly string[]
}

interface Props {
  batch: QueuedBatch
  /** Draws one of them, with its quote, its places and its files. */
  drawItem: (text: string) => ReactNode
}

export function QueueBatchCard({ batch: { count, items }, drawItem }: Props) {
  const tr = useTr()
  const [open, setOpen] = useState(false)
  return (
    <div className={styles.card}>
      <button type="button" className={styles.head} aria-expanded={open} onClick={() => setOpen(!open)}>
        <Glyph char="📮" />
        <span className={styles.title}>{`${tr('排队合并')} ×${count}`}</span>
        <Icon name="chevronDown" size={16} />
        <span className={styles.note}>
          {tr('运行期间写的消息,已按顺序逐条处理')}
          {!open && ` · ${tr('点开看原文')}`}
        </span>
      </button>
      {open && (
        <ol className={styles.items}>
          {items.map((item, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the messages stay as they are
            <li key={index}>
              <span className={styles.number}>{index + 1}</span>
              <div className={styles.item}>{drawItem(item)}</div>
            </li>
          ))}
        </ol>
      )}
    </div>
  )
}

import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import styles from './ModelRow.module.css'

export interface GhostModel {
  label: string
  /** The label is an id. */
  mono?: boolean
  badge?: string
  note?: string
}

/** The model in use, of which nothing more is known than that it can't be chosen again. */
export function GhostRow({ label, mono, badge, note }: GhostModel) {
  const tr = useTr()
  return (
    <div className={styles.model} data-current>
      <span className={styles.glyph}>
        <Icon name="check" size={18} full />
      </span>
      <div className={styles.text}>
        <div className={styles.head}>
          <div className={styles.title}>
            <span className={styles.name} data-mono={mono || undefined}>
              {label}
            </span>
            {badge && <Tag tone="warn">{badge}</Tag>}
          </div>
          <span className={styles.now}>{tr('当前')}</span>
        </div>
        {note && <p className={styles.description}>{note}</p>}
      </div>
    </div>
  )
}

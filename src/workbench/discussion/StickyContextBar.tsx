import { Icon } from '#ui/icons/Icon.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import styles from './StickyContextBar.module.css'

interface Props {
  visible: boolean
  /** What one has scrolled past. */
  summary: string
  badge?: string
  onBackToTop: () => void
}

/** Below a header: tells what the discussion in sight is about, and leads back to it. */
export function StickyContextBar({ visible, summary, badge, onBackToTop }: Props) {
  const tr = useWorkbenchTr()
  return (
    <div className={styles.bar} data-visible={visible || undefined} inert={!visible}>
      <button type="button" className={styles.button} onClick={onBackToTop}>
        <span className={styles.summary}>{summary}</span>
        {badge && <Tag>{badge}</Tag>}
        <span className={styles.jump}>
          <Icon name="chevronUp" size={14} />
          {tr('回到正文')}
        </span>
      </button>
    </div>
  )
}

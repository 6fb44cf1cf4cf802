/*
 * Draws placeholder shapes for content that is still loading. `ConversationSkeleton` chooses
 * between a list and a transcript, both built from `Skeleton` blocks, and adds one translated
 * phrase, so the shapes themselves carry no text. The choice of phrase follows the same flag as
 * the choice of shapes.
 */
import { useTr } from '#i18n/locale.ts'
import styles from './Skeleton.module.css'

interface BlockProps {
  width: number | string
  height: number
  shape?: 'line' | 'round' | 'squared'
}

/** One waiting shape, as large as what will stand there. */
export const Skeleton = ({ width, height, shape = 'line' }: BlockProps) => (
  <span className={styles.block} data-shape={shape} style={{ width, height }} />
)

/**
 * Pixel widths of the upper and the lower line in each row. The upper one is also the row's React
 * key, so no two rows may share it.
 */
const rowWidths = [
  [84, 210],
  [112, 168],
  [72, 230],
] as const

/**
 * The middle row, index 1, gets a squared picture and the other two round ones.
 */
const List = () =>
  rowWidths.map(([name, text], index) => (
    <div key={name} className={styles.row}>
      <Skeleton width={48} height={48} shape={index === 1 ? 'squared' : 'round'} />
      <div className={styles.lines}>
        <Skeleton width={name} height={14} />
        <Skeleton width={text} height={12} />
      </div>
    </div>
  ))

const Transcript = () => (
  <>
    <div className={styles.own}>
      <Skeleton width="56%" height={44} shape="squared" />
    </div>
    <div className={styles.reply}>
      <Skeleton width="92%" height={14} />
      <Skeleton width="84%" height={14} />
      <Skeleton width="48%" height={14} />
    </div>
    <div className={styles.reply}>
      <Skeleton width="76%" height={14} />
      <Skeleton width="62%" height={14} />
    </div>
  </>
)

/** Three rows in waiting: of a list, or with `transcript` of a conversation. */
export function ConversationSkeleton({ transcript = false }: { transcript?: boolean }) {
  const tr = useTr()
  return (
    <div role="status" className={styles.waiting}>
      {transcript ? <Transcript /> : <List />}
      <span className={styles.unseen}>{transcript ? tr('加载对话中…') : tr('加载中…')}</span>
    </div>
  )
}

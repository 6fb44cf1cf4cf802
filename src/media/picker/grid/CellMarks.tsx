/*
 * Draws what lies over a thumbnail in the grid. The marks exclude each other in a fixed order: a
 * failure hides everything else, then comes progress, and only then the badges for a missing
 * picture, a video's length or an animated image. `hasMarks` lets a cell skip this component for a
 * plain picture, but it knows only the item, so the cell itself must also check for preparation
 * and a broken thumbnail.
 */
import { useTr } from '#i18n/locale.ts'
import type { LibraryItem } from '#platform/plugins/mediaLibrary.ts'
import { formatMediaDuration } from '#shared/text/playTime.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useStore } from '#ui/useStore.ts'
import { failureBadge } from '../options/texts.ts'
import type { ItemPrepState } from '../screen/PickedItems.ts'
import { usePicker } from '../screen/PickerContext.ts'
import styles from './CellMarks.module.css'

interface Props {
  item: LibraryItem
  prep: ItemPrepState | undefined
  /** It has no thumbnail. */
  broken: boolean
  picked: boolean
}

/**
 * These phases show their progress even before the picker as a whole is preparing; any other phase
 * shows only while it is.
 */
const telling = ['cloud', 'transcode', 'copy']

/** Whether an item is more than a plain picture. */
export const hasMarks = ({ kind, animated }: LibraryItem) => kind === 'video' || animated === true

/** What a cell says of its item: how far it has got, what went wrong, how long a video is. */
export function CellMarks({ item, prep, broken, picked }: Props) {
  const tr = useTr()
  const picker = usePicker()
  const preparing = useStore(picker, (view) => view.preparing)
  // Checked before `picked`, so a failed item keeps its warning even when it isn't selected.
  if (prep?.fail) {
    const { title, action } = failureBadge(prep.fail)
    return (
      <span className={styles.over}>
        <Icon name="warn" size={20} full />
        {title}
        {action && <b>{action}</b>}
      </span>
    )
  }
  // With `single` the cells have no button for selecting, so progress there can't depend on
  // `picked`.
  const isUsed = picked || picker.options.single
  if (prep?.phase && isUsed && (preparing || telling.includes(prep.phase)))
    return <Progress phase={prep.phase} fraction={prep.fraction} />
  return (
    <>
      {broken && (
        <span className={styles.lost}>
          <Icon name="imageBroken" size={20} full />
          {tr('读不出')}
        </span>
      )}
      {item.kind === 'video' && (
        <span className={styles.mark}>
          <Icon name="video" size={14} />
          {formatMediaDuration(item.durationMs ?? 0)}
        </span>
      )}
      {item.kind === 'image' && item.animated && (
        <span className={styles.mark}>{item.mime === 'image/gif' ? 'GIF' : tr('动图')}</span>
      )}
    </>
  )
}

function Progress({ phase, fraction }: { phase: string; fraction: number }) {
  // A fraction that is NaN counts as 0, and others are held between 0 and 1: 0.456 gives 46, 1.2
  // gives 100. The circle's `pathLength` is 100, so the same number is the length of the arc's
  // dash.
  const percent = Math.round(Math.min(1, Math.max(0, fraction || 0)) * 100)
  return (
    <span
      className={styles.over}
      role="progressbar"
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent}
    >
      <svg width="32" height="32" viewBox="0 0 32 32" aria-hidden="true">
        <circle cx="16" cy="16" r="14" className={styles.track} />
        <circle
          cx="16"
          cy="16"
          r="14"
          className={styles.arc}
          pathLength="100"
          strokeDasharray={`${percent} 100`}
        />
      </svg>
      {phase === 'cloud' && `iCloud ${percent}%`}
    </span>
  )
}

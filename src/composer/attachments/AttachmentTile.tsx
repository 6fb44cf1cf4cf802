/*
 * Draws one attachment as a square face with an optional remove button beside it. The upload state
 * decides what the face shows: a file's label moves into the veil while it uploads, and a name is
 * drawn only once there is neither an upload nor an error. Screen readers get the name and the
 * state through attributes on the face.
 */
import type { CSSProperties } from 'react'
import { useTr } from '#i18n/locale.ts'
import { DraftThumb } from '#media/cards/DraftThumb.tsx'
import { Icon } from '#ui/icons/Icon.tsx'
import { preventButtonFocusSteal } from '../preventButtonFocusSteal.ts'
import styles from './AttachmentTile.module.css'
import {
  type AttachmentTileItem,
  attachmentDurationText,
  extLabelOf,
  fileLook,
  uploadText,
} from './attachmentTiles.ts'

interface Props {
  item: AttachmentTileItem
  onOpen?: () => void
  onRemove?: () => void
  /**
   * Hides only the visible name; the label for screen readers keeps it.
   */
  showName?: boolean
}

/** One attachment as a square, with how it stands with its upload. */
export function AttachmentTile({ item, onOpen, onRemove, showName = true }: Props) {
  const tr = useTr()
  // Without a known `pct` the veil says that it is uploading but draws no bar. The bar gets a
  // fraction, so 40 becomes 0.4.
  const { kind, name, thumb, durationMs, uploading, pct = 0, error } = item
  const label = extLabelOf(item)
  // An unknown or zero length gives an empty text, which leaves just the play icon.
  const duration = kind === 'video' && attachmentDurationText(durationMs)
  // Without something to open, the face is a plain span, and the button's type and handlers are
  // left off with it.
  const Face = onOpen ? 'button' : 'span'
  return (
    <div className={styles.tile} data-kind={kind} data-error={error || undefined}>
      <Face
        {...(onOpen && { type: 'button', onMouseDown: preventButtonFocusSteal, onClick: onOpen })}
        className={styles.face}
        style={kind === 'file' && !error ? fileLook(label) : undefined}
        aria-label={name || tr('图片')}
        aria-description={error ? tr('失败') : uploading ? tr(uploadText(item)) : undefined}
      >
        {kind === 'file' && !uploading && label}
        {kind !== 'file' && thumb && <DraftThumb url={thumb} />}
        {kind !== 'video' && showName && name && !uploading && !error && (
          <span className={styles.name}>{name}</span>
        )}
        {kind === 'video' && (
          <span className={styles.length}>
            <Icon name="play" size={8} full />
            {duration}
          </span>
        )}
        {error && <span className={styles.failure}>{tr('失败')}</span>}
        {uploading && (
          <span className={styles.veil}>
            {kind === 'file' && <span className={styles.kind}>{label}</span>}
            {tr(uploadText(item))}
            {pct > 0 && <i style={{ '--done': pct / 100 } as CSSProperties} />}
          </span>
        )}
      </Face>
      {onRemove && (
        <button
          type="button"
          className={styles.remove}
          data-once
          aria-label={tr('移除')}
          aria-description={name || undefined}
          onMouseDown={preventButtonFocusSteal}
          onClick={onRemove}
        >
          <Icon name="close" size={10} full />
        </button>
      )}
    </div>
  )
}

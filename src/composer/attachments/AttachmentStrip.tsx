/*
 * Draws the first few attachments as tiles in a row, followed by a button for the rest when they
 * don't all fit. It keeps no state: taps go out through its callbacks. With no attachments it
 * renders nothing, and then its children are gone too.
 */
import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { preventButtonFocusSteal } from '../preventButtonFocusSteal.ts'
import styles from './AttachmentStrip.module.css'
import { AttachmentTile } from './AttachmentTile.tsx'
import type { AttachmentTileItem } from './attachmentTiles.ts'

interface Props {
  items: readonly AttachmentTileItem[]
  /** How many tiles there is room for. */
  max?: number
  onOpen: (item: AttachmentTileItem, index: number) => void
  onRemove?: (item: AttachmentTileItem) => void
  /** Shows all of them. */
  onMore: () => void
  /** A button at the end of the row. */
  children?: ReactNode
}

/** What goes along with the text, in one row above it. */
export function AttachmentStrip({ items, max = 5, onOpen, onRemove, onMore, children }: Props) {
  const tr = useTr()
  if (items.length === 0) return null
  // The button for the rest takes the place of one tile: with room for 5, five items give 5 tiles,
  // but six give 4 and a button that shows the total, 6. At least one tile stays, however small
  // `max` is.
  const shown = items.length > max ? items.slice(0, Math.max(1, max - 1)) : items
  return (
    <div className={styles.strip}>
      <div className={styles.tiles}>
        {shown.map((item, index) => (
          <AttachmentTile
            key={item.key}
            item={item}
            onOpen={() => onOpen(item, index)}
            onRemove={onRemove && (() => onRemove(item))}
          />
        ))}
        {shown.length < items.length && (
          <button
            type="button"
            className={styles.more}
            aria-label={tr('查看更多')}
            onMouseDown={preventButtonFocusSteal}
            onClick={onMore}
          >
            <b>{items.length}</b>
            {tr('查看更多')}
          </button>
        )}
      </div>
      {children}
    </div>
  )
}

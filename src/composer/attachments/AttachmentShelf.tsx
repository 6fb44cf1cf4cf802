import { type ReactNode, useState } from 'react'
import { AttachmentSheet, type AttachmentSheetMode } from './AttachmentSheet.tsx'
import { AttachmentStrip } from './AttachmentStrip.tsx'
import type { AttachmentTileItem } from './attachmentTiles.ts'
import { DraftImageViewer } from './DraftImageViewer.tsx'

interface Props {
  items: readonly AttachmentTileItem[]
  /** Nothing can be taken out of the row just now. */
  busy?: boolean
  onRemove: (item: AttachmentTileItem) => void
  onClear: () => void
  /** Opens the tray. */
  onAdd: () => void
  /** A button at the end of the row. */
  children?: ReactNode
}

/** What goes along with a text: a row above it, a sheet with all of it, and each picture on the whole screen. */
export function AttachmentShelf({ items, busy, onRemove, onClear, onAdd, children }: Props) {
  const [sheet, setSheet] = useState(false)
  const [mode, setMode] = useState<AttachmentSheetMode>('grid')
  const [viewed, setViewed] = useState<string>()
  const images = items.filter(({ kind }) => kind === 'image')
  const image = images.find(({ key }) => key === viewed)
  if (sheet && items.length === 0) setSheet(false)
  if (viewed !== undefined && !image) setViewed(undefined)

  const look = ({ key }: AttachmentTileItem) => {
    setSheet(false)
    setViewed(key)
  }
  return (
    <>
      <AttachmentStrip
        items={items}
        onOpen={(item) => (item.kind === 'image' ? look(item) : setSheet(true))}
        onRemove={busy ? undefined : onRemove}
        onMore={() => setSheet(true)}
      >
        {children}
      </AttachmentStrip>
      {sheet && (
        <AttachmentSheet
          items={items}
          mode={mode}
          onModeChange={setMode}
          onClose={() => setSheet(false)}
          onRemove={onRemove}
          onOpenItem={(item) => (item.kind === 'image' ? look(item) : setMode('list'))}
          onAdd={() => {
            setSheet(false)
            onAdd()
          }}
          onClear={onClear}
        />
      )}
      {image && (
        <DraftImageViewer
          item={image}
          among={images}
          onTurn={(index) => setViewed(images[index]?.key)}
          onClose={() => setViewed(undefined)}
        />
      )}
    </>
  )
}

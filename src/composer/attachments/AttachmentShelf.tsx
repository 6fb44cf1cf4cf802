import { type ReactNode, useEffect, useRef, useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { announce } from '#ui/announce.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { AttachmentSheet, type AttachmentSheetMode } from './AttachmentSheet.tsx'
import { AttachmentStrip } from './AttachmentStrip.tsx'
import type { AttachmentTileItem } from './attachmentTiles.ts'
import { DraftImageViewer } from './DraftImageViewer.tsx'

/** By then the picker has closed, and the focus is back, which would cut short what is being said. */
const settledMs = 600

interface Props {
  items: readonly AttachmentTileItem[]
  /** It is being sent: nothing can be added or taken out. */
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
  const all = useOver()
  const [mode, setMode] = useState<AttachmentSheetMode>('grid')
  const [viewed, setViewed] = useState<string>()
  const images = items.filter(({ kind }) => kind === 'image')
  const image = images.find(({ key }) => key === viewed)
  if (viewed !== undefined && !image) setViewed(undefined)

  useAddedTold(items.length)
  const isEmpty = items.length === 0
  useEffect(() => {
    if (isEmpty) all.clear()
  }, [all, isEmpty])

  return (
    <>
      <AttachmentStrip
        items={items}
        onOpen={(item) => (item.kind === 'image' ? setViewed(item.key) : all.open(true))}
        onRemove={busy ? undefined : onRemove}
        onMore={() => all.open(true)}
      >
        {children}
      </AttachmentStrip>
      <Opened over={all}>
        {(_, close) => (
          <AttachmentSheet
            items={items}
            busy={busy}
            mode={mode}
            onModeChange={setMode}
            onClose={close}
            onRemove={onRemove}
            onOpenItem={(item) => {
              if (item.kind !== 'image') return setMode('list')
              close()
              setViewed(item.key)
            }}
            onAdd={() => {
              close()
              onAdd()
            }}
            onClear={onClear}
          />
        )}
      </Opened>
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

/** Whoever doesn't see the row would take what they have just chosen for sent. */
function useAddedTold(count: number) {
  const tr = useTr()
  const before = useRef(count)
  useEffect(() => {
    const isMore = count > before.current
    before.current = count
    if (isMore)
      return systemClock.after(settledMs, () =>
        announce(fillPlaceholders(tr('待发送附件：{n}'), { n: count })),
      )
  }, [count])
}

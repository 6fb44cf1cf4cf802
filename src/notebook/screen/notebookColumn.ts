/*
 * Works out the width of the note list and how dragging, arrow keys and reset change it. The
 * chosen width is stored, but fitted to the window only at render, so a small window narrows the
 * column without overwriting the choice.
 */
import type { KeyboardEvent } from 'react'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { ColumnWidth, type SplitLeft, useColumnDrag } from '#ui/panes/splitWidth.ts'
import { usableWidth, useWindowSize } from '#ui/theme/safeArea.ts'
import { useStore } from '#ui/useStore.ts'

const notebookSplitKey = 'tovra.notebook.splitLeft'
const notebookPaneMin = 236
const notebookPaneMax = 440
const notebookPaneDefault = 292
const keyboardStep = 16

function readNotebookPaneWidth(store: KeyValueStore) {
  const stored = Number(store.get(notebookSplitKey))
  // A missing entry becomes 0 and an unreadable one NaN; both fail the range check and give 292.
  return stored >= notebookPaneMin && stored <= notebookPaneMax ? Math.round(stored) : notebookPaneDefault
}

/** Leaves the note the larger part. */
const widest = (usable: number) =>
  Math.max(notebookPaneMin, Math.floor(Math.min(notebookPaneMax, usable * 0.44)))

/**
 * With 610 usable, 292 is cut to 268. With 500, 44% would be 220, so the minimum of 236 wins.
 */
const clampNotebookPane = (width: number, usable: number) =>
  Math.round(Math.min(widest(usable), Math.max(notebookPaneMin, width)))

const paneWidth = new ColumnWidth({
  read: () => readNotebookPaneWidth(keyValue),
  save: (width) =>
    width === undefined ? keyValue.remove(notebookSplitKey) : keyValue.set(notebookSplitKey, String(width)),
})

/** How wide the list of notes is beside an open one, and what the handle between them does. */
export function useNotebookColumn(): SplitLeft {
  const { width: windowWidth, insets } = useWindowSize()
  const usable = usableWidth(windowWidth, insets)
  const width = clampNotebookPane(useStore(paneWidth) ?? notebookPaneDefault, usable)
  const clamp = (wanted: number) => clampNotebookPane(wanted, usable)
  const drag = useColumnDrag(paneWidth, () => ({ width, clamp }))

  function onKeyDown(event: KeyboardEvent) {
    const step = { ArrowLeft: -keyboardStep, ArrowRight: keyboardStep }[event.key]
    // Other keys keep their usual effect.
    if (!step) return
    event.preventDefault()
    // Steps from the width on screen, not the stored one: 292 becomes 308 if there is room.
    paneWidth.choose(clamp(width + step))
  }

  return {
    width,
    min: notebookPaneMin,
    max: widest(usable),
    ...drag,
    onKeyDown,
    reset: () => paneWidth.choose(undefined),
  }
}

import { type KeyboardEvent, type PointerEvent, useState, useSyncExternalStore } from 'react'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { Listeners } from '#shared/Listeners.ts'
import { readSafeAreaInsets, usableWidth, useWindowSize } from '../theme/safeArea.ts'

export const splitLeftKey = 'tovra.im.splitLeft'
const splitLeftDefault = 380
const narrowest = 300
const keyboardStep = 16

/** Leaves the detail column the larger part, and never less than 324 px while there is room for both. */
const widest = (usable: number) => Math.max(narrowest, Math.floor(Math.min(usable * 0.55, usable - 324)))

export const clampSplitLeft = (width: number, usable: number) =>
  Math.min(widest(usable), Math.max(narrowest, width))

const imSplitDefaultWidth = (usable: number) => (usable >= 720 ? splitLeftDefault : narrowest)

export const shownSplitLeft = (chosen: number | undefined, usable: number) =>
  clampSplitLeft(chosen ?? imSplitDefaultWidth(usable), usable)

function readImSplitWidth(store: KeyValueStore) {
  const stored = Number(store.get(splitLeftKey))
  return Number.isFinite(stored) && stored > 0 ? stored : undefined
}

/** The usual width leaves nothing behind. */
function saveImSplitWidth(store: KeyValueStore, width: number) {
  const rounded = Math.round(width)
  if (rounded === splitLeftDefault) store.remove(splitLeftKey)
  else store.set(splitLeftKey, String(rounded))
}

/** A width that the user gave a column; every screen that has the column follows it. */
export class ColumnWidth {
  #chosen: number | undefined
  /** Where the handle is while it is dragged. */
  #dragged: number | undefined
  readonly #listeners = new Listeners()

  constructor(private readonly kept: { read(): number | undefined; save(width: number | undefined): void }) {
    this.#chosen = kept.read()
  }

  snapshot = () => this.#dragged ?? this.#chosen

  subscribe = this.#listeners.add

  drag(width: number) {
    this.#dragged = width
    this.#tell()
  }

  choose(width: number | undefined) {
    this.#dragged = undefined
    this.#chosen = width
    this.kept.save(width)
    this.#tell()
  }

  #tell() {
    this.#listeners.tell()
  }
}

/** That of the list column; one for all screens with two columns. */
export class SplitLeftWidth extends ColumnWidth {
  constructor(store: KeyValueStore) {
    super({
      read: () => readImSplitWidth(store),
      save: (width = splitLeftDefault) => saveImSplitWidth(store, width),
    })
  }
}

const splitLeft = new SplitLeftWidth(keyValue)

const imSplitWindowWidth = () => usableWidth(window.innerWidth, readSafeAreaInsets())

/** A press that moves less doesn't drag. */
const stillPx = 3

/** What the handle beside a column does under a pointer; `begin` tells how wide the column is when it is pressed. */
export function useColumnDrag(
  column: ColumnWidth,
  begin: (handle: HTMLElement) => { width: number; clamp: (width: number) => number },
) {
  const [dragging, setDragging] = useState(false)

  function onPointerDown({ button, currentTarget, pointerId, clientX: startX }: PointerEvent<HTMLElement>) {
    if (dragging || button !== 0) return
    const handle = currentTarget
    const { clamp, width } = begin(handle)
    const ended = new AbortController()
    let dragged: number | undefined
    const onMove = (event: globalThis.PointerEvent) => {
      if (event.pointerId !== pointerId) return
      const moved = event.clientX - startX
      if (dragged === undefined && Math.abs(moved) < stillPx) return
      dragged = clamp(width + moved)
      column.drag(dragged)
    }
    const onEnd = (event: globalThis.PointerEvent) => {
      if (event.pointerId !== pointerId) return
      ended.abort()
      if (dragged !== undefined) column.choose(dragged)
      setDragging(false)
    }
    handle.setPointerCapture(pointerId)
    handle.addEventListener('pointermove', onMove, { signal: ended.signal })
    handle.addEventListener('pointerup', onEnd, { signal: ended.signal })
    handle.addEventListener('pointercancel', onEnd, { signal: ended.signal })
    setDragging(true)
  }

  return { dragging, onPointerDown }
}

const pressedSplitLeft = () => ({
  width: shownSplitLeft(splitLeft.snapshot(), imSplitWindowWidth()),
  clamp: (width: number) => clampSplitLeft(width, imSplitWindowWidth()),
})

function moveSplitLeft(event: KeyboardEvent) {
  const step = { ArrowLeft: -keyboardStep, ArrowRight: keyboardStep }[event.key]
  if (!step) return
  event.preventDefault()
  const { width, clamp } = pressedSplitLeft()
  splitLeft.choose(clamp(width + step))
}

const resetSplitLeft = () => splitLeft.choose(undefined)

/** The width of the list column and what its handle does; `SplitHome` puts both to use. */
export function useSplitLeftWidth() {
  const { width: windowWidth, insets } = useWindowSize()
  const usable = windowWidth ? usableWidth(windowWidth, insets) : 1024
  const chosen = useSyncExternalStore(splitLeft.subscribe, splitLeft.snapshot, splitLeft.snapshot)
  return {
    width: shownSplitLeft(chosen, usable),
    min: narrowest,
    max: widest(usable),
    ...useColumnDrag(splitLeft, pressedSplitLeft),
    onKeyDown: moveSplitLeft,
    reset: resetSplitLeft,
  }
}

export type SplitLeft = ReturnType<typeof useSplitLeftWidth>

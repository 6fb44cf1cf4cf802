/*
 * Stores unfinished drawings under their draft keys, and checks what it reads back field by field
 * before a pad gets it. A keeper follows one pad: it writes the first change at once and then
 * gathers further ones until its rest is over. Stopping the keeper writes what is left, unless the
 * drawing was forgotten before.
 */
import { type Clock, systemClock } from '#platform/clock.ts'
import { ValueStore } from '#platform/ValueStore.ts'
import { isNumberBetween, isRecord } from '#shared/records.ts'
import type { Point, SketchDocument, SketchShape } from './document/sketchDocument.ts'
import { shownSketch } from './pad/padView.ts'
import type { SketchPad } from './pad/SketchPad.ts'

const restMs = 400

/**
 * Refuses NaN and the infinities, and also numbers given as strings.
 */
const areNumbers = (...values: unknown[]) => values.every(Number.isFinite)

const isPoint = (value: unknown): value is Point => isRecord(value) && areNumbers(value.x, value.y)

function isShape(value: unknown): value is SketchShape {
  if (!isRecord(value) || typeof value.color !== 'string') return false
  const { kind, points, width, size, text, x, y, x2, y2 } = value
  if (kind === 'pen' || kind === 'eraser')
    return areNumbers(width) && Array.isArray(points) && points.every(isPoint)
  if (kind === 'text') return areNumbers(x, y, size) && typeof text === 'string'
  return ['rect', 'ellipse', 'arrow'].includes(String(kind)) && areNumbers(width, x, y, x2, y2)
}

const isSide = (value: unknown) => isNumberBetween(value, 1, 4096)

function readSketch(value: unknown): SketchDocument | undefined {
  const { width, height, shapes, resizeSource } = isRecord(value) ? value : {}
  if (!isSide(width) || !isSide(height) || !Array.isArray(shapes)) return undefined
  // The source is checked like the sketch itself; if it can't be read, it alone is left out.
  const source = resizeSource === undefined ? undefined : readSketch(resizeSource)
  // A broken shape is dropped by itself and the others stay.
  return { width, height, shapes: shapes.filter(isShape), ...(source && { resizeSource: source }) }
}

/** Drawings that nobody has finished or thrown away. */
export const keptSketches = new ValueStore('tovra-sketches', 'sketches', readSketch)

/** Keeps what is on a pad while it is being drawn. */
export class SketchKeeper {
  #kept: SketchDocument
  #stopResting: (() => void) | undefined
  #isOver = false

  constructor(
    private readonly pad: SketchPad,
    private readonly key: string,
    private readonly store: Pick<typeof keptSketches, 'delete' | 'set'> = keptSketches,
    private readonly clock: Clock = systemClock,
  ) {
    // What the pad began with counts as kept, so merely opening a drawing writes nothing.
    this.#kept = shownSketch(pad.snapshot())
  }

  /** The answer ends it, and keeps what is there then. */
  start() {
    const stop = this.pad.subscribe(() => {
      // Changes at 0, 100 and 300 ms make two writes: the first at 0, and one at 400 with the
      // latest state.
      if (!this.#stopResting && this.#save()) this.#stopResting = this.clock.after(restMs, this.#rested)
    })
    return () => {
      stop()
      this.#rested()
    }
  }

  /** Whoever draws on at once is kept now and then. */
  #rested = () => {
    // At the end the rest may still be running, and would otherwise call back later.
    this.#stopResting?.()
    this.#stopResting = undefined
    this.#save()
  }

  /** False when there is nothing new. */
  #save() {
    const shown = shownSketch(this.pad.snapshot())
    if (this.#isOver || shown === this.#kept) return false
    this.#kept = shown
    // An emptied paper removes the entry, so the next opening doesn't bring back what was erased.
    void (shown.shapes.length ? this.store.set(this.key, shown) : this.store.delete(this.key))
    return true
  }

  /** It was handed over, or thrown away. */
  forget() {
    // Must be set, because the keeper's end saves once more and would put the deleted drawing
    // back.
    this.#isOver = true
    void this.store.delete(this.key)
  }
}

/**
 * The bar ends the account's name, so "lin" doesn't also match the keys of "linda".
 */
export const forgetSketches = ({ account }: { account: string }) => keptSketches.deleteAll(`${account}|`)

import type { KeyValueStore } from '#platform/keyValue.ts'
import { clamp } from '#shared/clamp.ts'
import { parseJson } from '#shared/json.ts'
import { finiteNumber, isRecord } from '#shared/records.ts'

/** Where the orb rests: at a side, and how far down. It holds however large the screen is. */
interface OrbPosition {
  side: 'left' | 'right'
  /** From 0 to 1. */
  yRatio: number
}

interface Size {
  width: number
  height: number
}

interface Point {
  x: number
  y: number
}

/** The workbench around the orb. */
export interface OrbRoom extends Size {
  isWide: boolean
  /** The heights of what the phone covers. */
  covered: { top: number; bottom: number }
  /** The height of what people write in along its lower edge. */
  floor: number
}

const orbSize = 52
const margin = 14
const headerHeight = 64
/** What stands along the lower edge at least: the dock or a composer of one line. */
const footHeight = { narrow: 94, wide: 78 }
const positionKey = 'tovra.wbAssistant.pos.v1'

export function loadOrbPosition(store: KeyValueStore, isWide: boolean): OrbPosition {
  const stored = parseJson(store.get(positionKey) ?? '')
  const { side, yRatio } = isRecord(stored) ? stored : {}
  const ratio = finiteNumber(yRatio)
  return {
    side: side === 'left' || side === 'right' ? side : isWide ? 'right' : 'left',
    yRatio: ratio === undefined ? (isWide ? 0.9 : 0.86) : clamp(ratio, 0.08, 0.95),
  }
}

export const saveOrbPosition = (store: KeyValueStore, position: OrbPosition) =>
  void store.set(positionKey, JSON.stringify(position))

function rangeOf({ covered, floor, height, isWide }: OrbRoom) {
  const top = headerHeight + covered.top
  const foot = Math.max(floor, (isWide ? footHeight.wide : footHeight.narrow) + covered.bottom)
  return { top, bottom: Math.max(top, height - orbSize - foot) }
}

export function restingPoint(room: OrbRoom, { side, yRatio }: OrbPosition): Point {
  const { bottom, top } = rangeOf(room)
  const right = Math.max(margin, room.width - orbSize - margin)
  return { x: side === 'left' ? margin : right, y: Math.round(top + (bottom - top) * yRatio) }
}

export function draggedPoint(room: OrbRoom, { x, y }: Point): Point {
  const { bottom, top } = rangeOf(room)
  return {
    x: Math.round(clamp(x, margin / 2, room.width - orbSize - margin / 2)),
    y: Math.round(clamp(y, top, bottom)),
  }
}

/** It goes to the nearer side. */
export function droppedPosition(room: OrbRoom, { x, y }: Point): OrbPosition {
  const { bottom, top } = rangeOf(room)
  return {
    side: x + orbSize / 2 < room.width / 2 ? 'left' : 'right',
    yRatio: clamp((y - top) / Math.max(1, bottom - top), 0.06, 0.98),
  }
}

/** Where the conversation stands beside the orb, and from which of its corners it grows. */
export function popoverPlace({ height: H, width: W }: Size, { x, y }: Point, side: OrbPosition['side']) {
  const width = Math.min(400, Math.max(300, W - 32))
  const height = Math.min(548, Math.max(340, H - 96), H - 28)
  const left = side === 'right' ? Math.max(16, x + orbSize - width) : Math.min(W - width - 16, x)
  const isAbove = y - 12 >= Math.min(height, 360) || y > 0.45 * H
  const top = isAbove ? Math.max(14, y - height - 12) : Math.min(H - height - 14, y + orbSize + 12)
  return {
    width: Math.round(width),
    height: Math.round(height),
    left: Math.round(left),
    top: Math.round(top),
    transformOrigin: `${side} ${isAbove ? 'bottom' : 'top'}`,
  }
}

import { clamp } from '#shared/clamp.ts'
import type { SaverKey } from '../../records/fields.ts'

export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

/** Where everything lies at the moment, seen from the workbench's top left corner. */
export interface Measured {
  viewWidth: number
  viewportWidth: number
  /** What shows of the members. */
  list: Box
  rows: readonly { saver: SaverKey; box: Box }[]
  cards: readonly {
    id: string
    savers: readonly SaverKey[]
    /** Where beams end; in an open page that is its document. */
    target: Box
    /** Between a header and the end of what scrolls. */
    top: number
    bottom: number
  }[]
}

/** Leads from a member to something that they work on. */
export interface MemberLink {
  id: string
  saver: SaverKey
  /** The curve, as SVG tells it. */
  d: string
  x1: number
  y1: number
  x2: number
  y2: number
}

const narrowestView = 600
const wideViewport = 980
/** A card that shows less than this has slipped away. */
const leastVisible = 8
const aimBelowTop = 54
const aimMargin = 26
const bandMargin = 18
const workerGap = 14

function curve(x1: number, y1: number, x2: number, y2: number) {
  const width = Math.max(12, x2 - x1)
  return `M ${x1} ${y1} C ${x1 + width * 0.54} ${y1}, ${x2 - width * 0.46} ${y2}, ${x2} ${y2}`
}

export function computeMemberLinks({ cards, list, rows, viewportWidth, viewWidth }: Measured): MemberLink[] {
  if (viewWidth < narrowestView && viewportWidth < wideViewport) return []
  const anchors = new Map<SaverKey, { x: number; y: number }>()
  for (const { box, saver } of rows) {
    const y = (box.top + box.bottom) / 2
    if (box.bottom > box.top && y >= list.top && y < list.bottom) anchors.set(saver, { x: box.right, y })
  }
  return cards.flatMap(({ bottom, id, savers, target, top }) => {
    if (target.bottom <= top + leastVisible || target.top >= bottom - leastVisible) return []
    const middle = target.top + Math.min((target.bottom - target.top) / 2, aimBelowTop)
    const centre = clamp(middle, top + aimMargin, bottom - aimMargin)
    const bandTop = Math.max(top, target.top) + bandMargin
    const bandBottom = Math.min(bottom, target.bottom) - bandMargin
    const workers = savers.filter((saver) => anchors.has(saver))
    return workers.map((saver, at) => {
      const { x: x1, y: y1 } = anchors.get(saver)!
      const x2 = target.left
      const spread = centre + (at - (workers.length - 1) / 2) * workerGap
      const y2 = bandTop <= bandBottom ? clamp(spread, bandTop, bandBottom) : centre
      const linkId = workers.length > 1 ? `${id}:${saver}` : id
      return { id: linkId, saver, d: curve(x1, y1, x2, y2), x1, y1, x2, y2 }
    })
  })
}

/** How long a beam takes, and when it starts, in seconds: long ones are slower, and they don't run in step. */
export function beamTiming({ x1, x2, y1, y2 }: MemberLink, at: number) {
  const length = Math.hypot(x2 - x1, y2 - y1)
  return {
    period: (1.85 + Math.min(0.6, (length / 520) * 0.6)).toFixed(2),
    delay: ((at % 5) * 0.18).toFixed(2),
  }
}

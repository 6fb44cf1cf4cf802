/*
 * Translates the shell's screen state into the facts that the desktop's layout works with, and
 * checks the rail and the covered areas field by field on the way.
 */
import type { ScreenLeaseState } from '#platform/plugins/miniAppScreen.ts'
import { finiteNumber, isRecord, readRows } from '#shared/records.ts'
import type { ScreenFacts } from '../layout/viewLayout.ts'

function readArea(value: unknown) {
  if (!isRecord(value)) return
  // An area with one unusable number is dropped whole, as a guessed edge would misplace it.
  const [x, y, width, height] = [value.x, value.y, value.width, value.height].map(finiteNumber)
  if (x === undefined || y === undefined || width === undefined || height === undefined) return
  return { x, y, width, height }
}

function readRail(value: unknown) {
  if (!isRecord(value) || typeof value.side !== 'string') return
  // Only the side is indispensable; an unusable width or top becomes 0.
  return { side: value.side, width: finiteNumber(value.width) ?? 0, top: finiteNumber(value.top) ?? 0 }
}

/** What the shell tells of the screen, in the view's words. Only a device with two displays has a rail and more. */
export function screenFactsOf(state: ScreenLeaseState | undefined, isDuo: boolean): ScreenFacts {
  // Before any state has come, the shared facts are undefined except immersiveCanvas.
  const { orientation, viewport, insets, rail, occlusions } = state ?? {}
  const shared = { orientation, nativeViewport: viewport, safeAreaInsets: insets, immersiveCanvas: isDuo }
  if (!isDuo) return shared
  return {
    ...shared,
    duoRail: readRail(rail),
    occlusions: Array.isArray(occlusions) ? readRows(occlusions, readArea) : undefined,
  }
}

interface Box {
  top: number
  bottom: number
  left: number
}

export interface Room {
  /** The list of messages. */
  thread: { top: number; bottom: number }
  /** What a keyboard leaves of the window. */
  view: { top: number; bottom: number }
  width: number
}

/** The buttons need so much room: two of them, or three. */
export const barWidth = (hasResults: boolean) => (hasResults ? 300 : 188)

export const barLeft = (selected: Pick<Box, 'left'>, windowWidth: number, width: number) =>
  Math.max(8, Math.min(windowWidth - width, selected.left))

export interface BarPlace {
  x: number
  y: number
  /** It grows upwards when it has more to say. */
  isAbove: boolean
}

/** Where the buttons stand for a selection: above it, else below; nowhere once it is out of sight. */
export function placeToolbar(
  selected: Box,
  { thread, view, width }: Room,
  barWidth: number,
): BarPlace | undefined {
  if (selected.bottom < Math.max(view.top, thread.top)) return undefined
  if (selected.top > Math.min(view.bottom, thread.bottom)) return undefined
  const isAbove = selected.top >= view.top + 56
  const y = isAbove ? selected.top - 52 : Math.min(view.bottom - 48, selected.bottom + 32)
  return { x: barLeft(selected, width, barWidth), y, isAbove }
}

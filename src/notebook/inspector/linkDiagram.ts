const rowHeight = 52

/** Where the notes on both sides of the open one stand, and how high that is. The shorter side is centred. */
export function linkDiagram(left: number, right: number) {
  const rows = Math.max(left, right, 1)
  const places = (count: number) =>
    Array.from({ length: count }, (_, at) => (at + (rows - count + 1) / 2) * rowHeight)
  return { height: rows * rowHeight, left: places(left), right: places(right) }
}

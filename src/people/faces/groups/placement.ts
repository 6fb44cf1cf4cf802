/**
 * Works out where up to nine equal squares stand within a larger one, as plain numbers in the unit
 * of the given size. Columns, gap and side follow from the count; none or no size gives no tiles.
 */
export interface Tile {
  x: number
  y: number
  side: number
}

export const mostFaces = 9

const mosaicGap = (size: number) => Math.max(1, Math.round(size * 0.022))

/** Where the faces of a group stand in their square. The first row holds what the others leave over, centred. */
export function mosaicTiles(faces: number, size: number, gap = mosaicGap(size)): Tile[] {
  const count = Math.min(mostFaces, Math.max(0, Math.trunc(faces)))
  if (count === 0 || size <= 0) return []
  if (count === 1) return [{ x: 0, y: 0, side: size }]
  const columns = count <= 4 ? 2 : 3
  const rows = Math.ceil(count / columns)
  // The cap keeps a wide gap from making the side negative.
  const space = Math.min(Math.max(0, gap), size / (columns + 1))
  const side = (size - (columns + 1) * space) / columns
  const step = side + space
  const top = (size - (rows * side + (rows + 1) * space)) / 2 + space
  const missing = columns * rows - count
  return Array.from({ length: count }, (_, index) => {
    // Five faces leave one of six cells empty: the first face takes cell 1, moved half a step
    // left.
    const cell = index + missing
    const row = Math.floor(cell / columns)
    const column = (cell % columns) - (row === 0 ? missing / 2 : 0)
    return { x: space + column * step, y: top + row * step, side }
  })
}

import { type Color, png } from '../../core/png.ts'

const nothing: Color = [0, 0, 0]

/** A sheet of 8 by 11 cells, as computers make them. */
const [columns, rows, cellWidth, cellHeight] = [8, 11, 192, 208]

/** A round fellow that hops from frame to frame. */
export const petSheet = (body: Color): Buffer =>
  png(
    columns * cellWidth,
    rows * cellHeight,
    (x, y) => {
      const [atX, atY] = [x * columns * cellWidth, y * rows * cellHeight]
      const frame = Math.floor(atX / cellWidth)
      const [cellX, cellY] = [atX % cellWidth, atY % cellHeight]
      const middle = 130 - 14 * Math.abs(Math.sin((frame / columns) * Math.PI * 2))
      const distance = Math.hypot(cellX - 96, cellY - middle)
      if (distance > 62) return nothing
      if (distance > 58) return [40, 40, 60]
      const isEye = Math.hypot(Math.abs(cellX - 96) - 22, cellY - middle + 12) < 8
      return isEye ? [40, 40, 60] : body
    },
    nothing,
  )

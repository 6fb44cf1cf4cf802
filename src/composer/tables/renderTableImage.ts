/*
 * Draws a grid of texts onto a canvas and hands it back as a PNG blob. The columns are measured
 * first, since their widths add up to the canvas size; background, head band, lines and texts
 * follow, each painted over the one before. Cell texts are cut to 500 characters before measuring
 * and drawing alike, and then shortened with an ellipsis to fit their column. A missing context, a
 * canvas that stayed blank and an empty encoding all end in the same error.
 */
import { longestStart } from '../longestStart.ts'
import { columnCount, type TableGrid } from './detectPastedTable.ts'

const family = "-apple-system, 'PingFang SC', 'Microsoft YaHei', sans-serif"
const font = `13px ${family}`
const headFont = `bold ${font}`
const scale = 2
const rowHeight = 30
const narrowest = 44
const widest = 240
const padding = 9
/** No more of a cell fits into the widest column. */
const mostCharacters = 500

/** A picture of the table, on paper; it fails for one that is too large to be drawn. */
export async function renderTableImage(grid: TableGrid): Promise<Blob> {
  const canvas = document.createElement('canvas')
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('图片编码失败')
  pen.font = font
  const widths = columnWidths(grid, (text) => pen.measureText(text).width)
  const edges = [0]
  // Widths of 44, 240 and 44 give the edges 0, 44, 284 and 328: one more than there are columns.
  for (const width of widths) edges.push(edges.at(-1)! + width)
  // The extra pixel holds the last line, so three rows are 91 high.
  const [width, height] = [edges.at(-1)! + 1, rowHeight * grid.length + 1]
  // Setting its size resets a canvas, so scale and font have to be set after this.
  Object.assign(canvas, { width: width * scale, height: height * scale })
  pen.scale(scale, scale)

  pen.fillStyle = '#ffffff'
  pen.fillRect(0, 0, width, height)
  // Beyond its limits a canvas stays empty and says nothing.
  if (pen.getImageData(0, 0, 1, 1).data[3] === 0) throw new Error('图片编码失败')
  pen.fillStyle = '#f3f1ec'
  pen.fillRect(0, 0, width, rowHeight)
  drawLines(pen, edges, { width, height })
  grid.forEach((row, at) => {
    pen.font = at === 0 ? headFont : font
    pen.fillStyle = at === 0 ? '#3a332a' : '#2c2c2c'
    pen.textBaseline = 'middle'
    row.forEach((text, column) => {
      const shown = fitted(pen, text.slice(0, mostCharacters), widths[column]! - 2 * padding)
      // Lines cover 0 to 1 and 30 to 31, so 15.5 is the middle between them.
      pen.fillText(shown, edges[column]! + padding, rowHeight * at + 15.5)
    })
  })
  const image = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'))
  if (!image) throw new Error('图片编码失败')
  return image
}

const columnWidths = (grid: TableGrid, measure: (text: string) => number) =>
  Array.from({ length: columnCount(grid) }, (_, column) =>
    grid.reduce((width, row) => {
      const text = row[column]?.slice(0, mostCharacters)
      return text ? Math.max(width, Math.min(widest, Math.ceil(measure(text)) + 2 * padding)) : width
    }, narrowest),
  )

function drawLines(
  pen: CanvasRenderingContext2D,
  edges: readonly number[],
  { width, height }: { width: number; height: number },
) {
  pen.strokeStyle = '#d8d4cc'
  pen.lineWidth = 1
  pen.beginPath()
  // A line one wide around 0.5 fills the pixel from 0 to 1 instead of blurring over two.
  for (let y = 0.5; y < height; y += rowHeight) {
    pen.moveTo(0, y)
    pen.lineTo(width, y)
  }
  for (const x of edges) {
    pen.moveTo(x + 0.5, 0)
    pen.lineTo(x + 0.5, height)
  }
  pen.stroke()
}

function fitted(pen: CanvasRenderingContext2D, text: string, room: number) {
  const fits = (shown: string) => pen.measureText(shown).width <= room
  if (fits(text)) return text
  // If not even one character fits beside the ellipsis, the first stays; spreading keeps a
  // surrogate pair whole.
  const start = longestStart(text, (part) => fits(`${part}…`)) || [...text][0]
  return `${start}…`
}

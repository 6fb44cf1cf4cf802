import { sheetPreviewLimits } from '#shared/files/filePreview.ts'

/** A narrow table may be longer: what costs time is the number of cells. */
export const mostPreviewRows = 2000
const mostCells = sheetPreviewLimits.rows * sheetPreviewLimits.cols

/** How much of a table is shown. */
export function clipPreviewGrid(total: { rows: number; cols: number }) {
  const cols = Math.min(total.cols, sheetPreviewLimits.cols)
  const rows = Math.min(total.rows, mostPreviewRows, Math.floor(mostCells / Math.max(1, cols)))
  return { rows, cols, clipped: rows < total.rows || cols < total.cols }
}

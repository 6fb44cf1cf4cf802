import { clampPreviewZoom } from '../document/previewZoom.ts'

const mostPixels = 4_000_000
const longestSide = 8192
const mostDense = 3

/** How many pixels a page is drawn with: sharp at its zoom, as far as phones have room for it. */
export function pdfCanvasSize(pageWidth: number, pageHeight: number, zoom: number, density: number) {
  const [width, height] = [Math.max(1, pageWidth), Math.max(1, pageHeight)]
  const scale = Math.min(
    clampPreviewZoom(zoom) * Math.min(mostDense, Math.max(1, density)),
    Math.sqrt(mostPixels / (width * height)),
    longestSide / width,
    longestSide / height,
  )
  const side = (length: number) => Math.max(1, Math.floor(length * scale))
  return { scale, width: side(width), height: side(height) }
}

/*
 * Paints a group's faces onto one square canvas and resolves to it as a JPEG. mosaicTiles says
 * where each face goes, and a face shares its index with its picture. Where that picture is
 * missing, the tile gets a colour and a letter.
 */
import { type GroupFace, letterOf } from './groupFaces.ts'
import { mosaicTiles } from './placement.ts'

const size = 264
const font = 'system-ui, -apple-system, "PingFang SC", "Noto Sans CJK SC", "Microsoft YaHei", sans-serif'

export interface MosaicColors {
  ground: string
  gutter: string
  of: (face: GroupFace) => { background: string; color: string }
}

/** The faces of a group in one picture; letters for those that have none. */
export async function drawMosaic(
  faces: readonly GroupFace[],
  pictures: readonly ((CanvasImageSource & { width: number; height: number }) | undefined)[],
  colors: MosaicColors,
): Promise<Blob | undefined> {
  const canvas = Object.assign(document.createElement('canvas'), { width: size, height: size })
  const pen = canvas.getContext('2d')
  if (!pen) return undefined
  // Both cover the whole canvas, so a translucent gutter mixes with the ground below it.
  for (const color of [colors.ground, colors.gutter]) {
    pen.fillStyle = color
    pen.fillRect(0, 0, size, size)
  }
  for (const [index, { side, x, y }] of mosaicTiles(faces.length, size).entries()) {
    const face = faces[index]!
    const picture = pictures[index]
    if (picture) {
      // The largest centred square is cut out, so nothing is stretched: 40 by 4 gives part 4, left
      // 18, top 0.
      const part = Math.min(picture.width, picture.height)
      const [left, top] = [(picture.width - part) / 2, (picture.height - part) / 2]
      pen.drawImage(picture, left, top, part, part, x, y, side, side)
      continue
    }
    const { background, color } = colors.of(face)
    pen.fillStyle = background
    pen.fillRect(x, y, side, side)
    pen.fillStyle = color
    pen.font = `600 ${Math.round(side / 2)}px ${font}`
    pen.textAlign = 'center'
    pen.textBaseline = 'middle'
    pen.fillText(letterOf(face).toUpperCase(), x + side / 2, y + side / 2)
  }
  // toBlob hands over null when encoding fails; callers get undefined, as without a context.
  return new Promise((resolve) => canvas.toBlob((blob) => resolve(blob ?? undefined), 'image/jpeg', 0.85))
}

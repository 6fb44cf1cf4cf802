import type { Account } from '../../core/account.ts'
import { type Color, png } from '../../core/png.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import { relayFilesOf } from '../files/relayFiles.ts'

const pixels = 96
const paper: Color = [255, 255, 255]
const ink: Color = [56, 60, 70]

interface Pack {
  id: number
  name: string
  stickers: { id: number; file: string }[]
}

/** The stickers that everybody can send. Their version tells whether a phone still knows them. */
export interface Catalogue {
  version: number
  packs: Pack[]
}

export const catalogueOf = stateOf(
  (world: World): Catalogue => ({
    version: 1,
    packs: [
      makePack(world, { id: 1, name: '团子日常', count: 64, color: [246, 196, 120] }),
      makePack(world, { id: 2, name: '青梅', count: 12, color: [150, 200, 130] }),
    ],
  }),
)

/** The files of the stickers that somebody has kept, newest first. */
export const favouritesOf = stateOf((_: Account): { files: string[] } => ({ files: [] }))

function makePack(
  world: World,
  { id, name, count, color }: { id: number; name: string; count: number; color: Color },
): Pack {
  const files = relayFilesOf(world)
  const stickers = Array.from({ length: count }, (_, at) => {
    const sticker = id * 100 + at
    return { id: sticker, file: files.keep(`${sticker}.png`, face(color, at), '', `sticker-${sticker}`).id }
  })
  return { id, name, stickers }
}

/** A round face; each one looks elsewhere and smiles in its own way. */
function face(color: Color, number: number) {
  const look = ((number % 5) - 2) * 0.03
  const smile = 0.06 + (number % 4) * 0.035
  return png(pixels, pixels, (x, y) => {
    const isNear = (left: number, top: number, radius: number) => Math.hypot(x - left, y - top) < radius
    if (!isNear(0.5, 0.5, 0.44)) return paper
    if (isNear(0.36 + look, 0.42, 0.045) || isNear(0.64 + look, 0.42, 0.045)) return ink
    const isMouth = isNear(0.5 + look, 0.58, 0.15) && !isNear(0.5 + look, 0.58 - smile, 0.15) && y > 0.58
    return isMouth ? ink : color
  })
}

import { fnv1a } from '#shared/text/fnv1a.ts'
import type { GroupFace } from './groupFaces.ts'

const measured = (text: string) => `${text.length}:${text}`

/** Differs whenever the picture of these faces would; what else has a part in it goes along. */
export function mosaicMarker(faces: readonly GroupFace[], others: readonly (string | number)[]) {
  const text = [
    ...faces.flatMap(({ account, avatar = '', name, tone = '' }) => [account, name, avatar, tone]),
    ...others.map(String),
  ]
  return `${faces.length}|${fnv1a(text.map(measured).join('')).toString(36)}`
}

import type { LibraryItem } from '#platform/plugins/mediaLibrary.ts'
import { clamp } from '#shared/clamp.ts'

const httpBase = 'http://localhost/_tovra_media/'
const basePattern = /^(?:http:\/\/localhost\/_tovra_media\/[\w-]{22,128}|tovra-media:\/\/[a-z\d]{22,128})$/

/** Whether an address is the media server of this phone, to which nobody else listens. */
export const isLocalMediaUrl = (base: string) => basePattern.test(base)

/** The thumbnail, the larger picture or the original itself. */
type MediaUrlKind = 't' | 'p' | 'o'

/** Where the phone serves an item; empty when it can't be asked for. */
export function mediaItemUrl(
  base: string,
  kind: MediaUrlKind,
  { id, v }: Pick<LibraryItem, 'id' | 'v'>,
  px?: number,
): string {
  const name = encodeId(id)
  if (!isLocalMediaUrl(base) || !name || name === '.' || name === '..') return ''
  const size = px && Number.isFinite(px) && px > 0 ? [`s=${Math.round(px)}`] : []
  const version = v ? [`v=${encodeURIComponent(v)}`] : []
  const query = [...size, ...version].join('&')
  return `${base}/${kind}/${name}${query && `?${query}`}`
}

/** A text with half a character can't be part of an address. */
function encodeId(id: string) {
  try {
    return encodeURIComponent(id)
  } catch {
    return ''
  }
}

/** Whether an address is that of a file which the phone has exported. */
export function isExportUrl(url: string) {
  const [, base, name] = /^(.*)\/x\/[\w-]+\/([\w.-]+)$/.exec(url) ?? []
  return base !== undefined && isLocalMediaUrl(base) && name !== '.' && name !== '..'
}

/** Asks for the bytes from `start` up to, without, `end`. Android's web view doesn't hand on the usual header. */
export function rangeRequest(url: string, start: number, end: number): [url: string, init?: RequestInit] {
  const last = end - 1
  if (!url.startsWith(httpBase)) return [url, { headers: { Range: `bytes=${start}-${last}` } }]
  return [`${url}${url.includes('?') ? '&' : '?'}start=${start}&end=${last}`]
}

const positive = (value: number) => (value > 0 && Number.isFinite(value) ? value : 1)

/** The size of a thumbnail: few different ones, so that the phone has them ready. */
export const thumbPixels = (cell: number, ratio: number) =>
  clamp(Math.ceil((Math.max(1, cell) * positive(ratio)) / 64) * 64, 64, 384)

export const previewPixels = (side: number, ratio: number, zoom = 1) =>
  clamp(Math.round(positive(side) * positive(ratio) * Math.max(1, positive(zoom))), 64, 4096)

import { definedFields } from '#shared/definedFields.ts'
import { filledText, isNumberBetween, isRecord, readRows } from '#shared/records.ts'

/** A field of the page into which one can type; where it lies is told in parts of the picture. */
export interface BrowserInputTarget {
  id: string
  /** The type of the field, or "multiline". */
  kind: string
  x: number
  y: number
  width: number
  height: number
}

/** One picture of a browser. Whatever is done to the page names the picture that it was aimed at. */
export interface BrowserFrame {
  frameId: string
  url: string
  width: number
  height: number
  /** Empty while a live video shows it. */
  dataUrl: string
  inputTargets: readonly BrowserInputTarget[]
  /** The one that the page types into. */
  focusedTargetId?: string
}

const mostPixels = 16_384
const mostTargets = 200
const picture = /^data:image\/(png|jpeg|webp);base64,/

const isPart = (value: unknown): value is number => isNumberBetween(value, -1, 2)

function readTarget(value: unknown): BrowserInputTarget | undefined {
  if (!isRecord(value)) return undefined
  const { x, y, width, height } = value
  const id = filledText(value.id)
  if (!id || !isPart(x) || !isPart(y) || !isPart(width) || !isPart(height)) return undefined
  return { id, kind: filledText(value.kind) ?? 'text', x, y, width, height }
}

/**
 * What is told of a picture that comes another way. When it doesn't say into which fields one can type, they are those
 * of the picture before it.
 */
export function readLiveFrame(value: unknown, before?: BrowserFrame): BrowserFrame | undefined {
  if (!isRecord(value)) return undefined
  const { width, height, inputTargets } = value
  const frameId = filledText(value.frameId)
  if (!frameId || !isNumberBetween(width, 1, mostPixels) || !isNumberBetween(height, 1, mostPixels)) return
  const url = filledText(value.url) ?? ''
  const known = before && pageOf(before) === pageOf({ url }) ? before.inputTargets : []
  return definedFields({
    frameId,
    url,
    width,
    height,
    dataUrl: '',
    inputTargets:
      inputTargets === undefined ? known : readRows(inputTargets, readTarget).slice(0, mostTargets),
    focusedTargetId: filledText(value.focusedTargetId),
  })
}

export function readBrowserFrame(value: unknown, before?: BrowserFrame): BrowserFrame | undefined {
  const frame = readLiveFrame(value, before)
  const dataUrl = isRecord(value) ? value.dataUrl : undefined
  return frame && typeof dataUrl === 'string' && picture.test(dataUrl) ? { ...frame, dataUrl } : undefined
}

/** Tells pages apart. Many write into their address what is being typed, and stay the same page. */
export const pageOf = ({ url }: Pick<BrowserFrame, 'url'>) => url.replace(/[?#].*$/s, '')

const samples = 32
const sampleLength = 8

/** Tells two pictures apart without comparing all of them. */
export function frameFingerprint({ width, height, dataUrl }: BrowserFrame) {
  const last = Math.max(0, dataUrl.length - sampleLength)
  const parts = Array.from({ length: samples }, (_, index) => {
    const at = Math.floor((last * index) / (samples - 1))
    return dataUrl.slice(at, at + sampleLength)
  })
  return `${width}:${height}:${dataUrl.length}${parts.join('')}`
}

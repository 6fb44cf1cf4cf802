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

export function readBrowserFrame(value: unknown): BrowserFrame | undefined {
  if (!isRecord(value)) return undefined
  const { width, height, dataUrl, inputTargets } = value
  const frameId = filledText(value.frameId)
  if (!frameId || !isNumberBetween(width, 1, mostPixels) || !isNumberBetween(height, 1, mostPixels)) return
  if (typeof dataUrl !== 'string' || !picture.test(dataUrl)) return
  return definedFields({
    frameId,
    url: filledText(value.url) ?? '',
    width,
    height,
    dataUrl,
    inputTargets: readRows(inputTargets, readTarget).slice(0, mostTargets),
    focusedTargetId: filledText(value.focusedTargetId),
  })
}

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

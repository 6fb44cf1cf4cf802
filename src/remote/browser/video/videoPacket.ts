/*
 * Turns a data channel message into a typed packet, or into undefined when it is no text, too
 * long, broken JSON or has a field out of range. The result is built from the checked fields, but
 * state, and whatever frame holds beside its name and size, passes through unchecked.
 */
import { filledText, isNumberBetween, isRecord } from '#shared/records.ts'

/** What the computer tells of a video beside its pictures. */
type BrowserVideoPacket = { streamId: string } & (
  | FramePacket
  | { type: 'state'; state: unknown }
  | { type: 'closed' }
)

export interface FramePacket {
  type: 'frame'
  /** The number that the picture carries. */
  sequence: number
  frame: unknown
  videoWidth: number
  videoHeight: number
  contentWidth: number
  contentHeight: number
  state?: unknown
}

const longest = 256_000
const mostPixels = 16_384
/**
 * As wide as the strip with the number; a narrower video couldn't carry it.
 */
const leastWidth = 256
const markerHeight = 24

const isWhole = (value: unknown, min: number, max: number): value is number =>
  Number.isInteger(value) && isNumberBetween(value, min, max)

function parse(message: unknown): unknown {
  if (typeof message !== 'string' || message.length > longest) return undefined
  try {
    return JSON.parse(message)
  } catch {
    return undefined
  }
}

export function readVideoPacket(message: unknown): BrowserVideoPacket | undefined {
  const given = parse(message)
  if (!isRecord(given)) return undefined
  const streamId = filledText(given.streamId)
  if (!streamId) return undefined
  if (given.type === 'closed') return { streamId, type: 'closed' }
  if (given.type === 'state') return { streamId, type: 'state', state: given.state }
  const packet = given.type === 'frame' ? readFramePacket(given) : undefined
  return packet && { streamId, ...packet }
}

function readFramePacket(given: Record<string, unknown>): FramePacket | undefined {
  const { sequence, frame, videoWidth, videoHeight, contentWidth, contentHeight, state } = given
  if (!isRecord(frame) || typeof frame.frameId !== 'string' || given.markerHeight !== markerHeight) return
  if (!isWhole(sequence, 0, 0xffff_ffff)) return
  // Must come before the page's sizes, which take these two as their upper limits.
  if (!isWhole(videoWidth, leastWidth, mostPixels) || !isWhole(videoHeight, 1, mostPixels)) return
  if (!isWhole(contentWidth, 1, videoWidth) || frame.width !== contentWidth) return
  // The strip takes 24 rows of the video, so 824 rows leave room for a page of at most 800.
  if (!isWhole(contentHeight, 1, videoHeight - markerHeight) || frame.height !== contentHeight) return
  return { type: 'frame', sequence, frame, videoWidth, videoHeight, contentWidth, contentHeight, state }
}

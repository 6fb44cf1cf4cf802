/*
 * Checks an untyped reply and turns it into a picture of the page with the kinds of input it
 * allows. The picture comes from one of two readers, for still or live frames, and permissions are
 * added to it. A bad picture makes the whole reply undefined, whereas missing permissions merely
 * count as not granted.
 */
import { type BrowserFrame, readBrowserFrame, readLiveFrame } from '#remote/surface/browserFrame.ts'
import { filledText, finiteNumber, isRecord } from '#shared/records.ts'
import type { TakeoverFailure } from './takeoverFailure.ts'

export interface TakeoverFrame extends BrowserFrame {
  canTouch: boolean
  canEdit: boolean
  /** The page is shown, but the browser takes no input. */
  inputBlocked?: TakeoverFailure
}

/**
 * Compared for equality, so version 4 wouldn't allow touch either.
 */
const directVersion = 3

/** A picture of a video has to say which part of the page it shows. */
const isCropped = (crop: unknown) =>
  isRecord(crop) &&
  [crop.x, crop.y, crop.width, crop.height].every((part) => finiteNumber(part) !== undefined)

export function readTakeoverFrame(
  value: unknown,
  before?: TakeoverFrame,
  isLive = false,
): TakeoverFrame | undefined {
  const frame = (isLive ? readLiveFrame : readBrowserFrame)(value, before)
  // A crop is demanded of live frames alone; a still picture passes without one.
  if (!frame || !isRecord(value) || (isLive && !isCropped(value.crop))) return undefined
  const capabilities = isRecord(value.capabilities) ? value.capabilities : {}
  // Any record counts as a block: an empty one gives the code 'unknown' and an empty message.
  // canTouch and canEdit are worked out independently of it.
  const blocked = isRecord(value.inputBlocked) ? value.inputBlocked : undefined
  return {
    ...frame,
    canTouch: capabilities.version === directVersion && capabilities.direct === true,
    canEdit: capabilities.edit === true,
    ...(blocked && {
      inputBlocked: {
        code: filledText(blocked.code) ?? 'unknown',
        message: filledText(blocked.message) ?? '',
      },
    }),
  }
}

/*
 * Checks an untyped message field by field and returns a typed video config, or undefined if one
 * field is wrong; nothing is clamped or filled in.
 */
import { isRecord } from '#shared/records.ts'
import type { CallVideoCodec } from '../../engine/callMessages.ts'
import type { CallVideoConfig } from './callCamera.ts'
import { fastestFps, isSide } from './encoderConfig.ts'

/**
 * The limit depends on the codec: 3 a second is refused for JPEG, whose limit is 2, but fine for
 * VP8.
 */
const isFps = (value: unknown, codec: CallVideoCodec): value is number =>
  Number.isInteger(value) &&
  Number(value) > 0 &&
  Number(value) <= (codec === 'jpeg' ? fastestFps.jpeg : fastestFps.encoded)

/** The video that the service wants, if it is one that was offered and makes sense. */
export function readVideoConfig(
  message: unknown,
  offered: readonly CallVideoCodec[],
): CallVideoConfig | undefined {
  if (!isRecord(message)) return undefined
  const { width, height, fps } = message
  const codec = offered.find((name) => name === message.codec)
  if (!codec || !isSide(width) || !isSide(height) || !isFps(fps, codec)) return undefined
  return { codec, width, height, fps }
}

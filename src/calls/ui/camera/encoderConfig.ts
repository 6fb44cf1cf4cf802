import type { CallVideoConfig } from './callCamera.ts'

/** What the platform's encoders are asked for. */
const videoCodecStrings: Readonly<Record<string, string>> = {
  vp8: 'vp8',
  vp9: 'vp09.00.10.08',
  h264: 'avc1.42E01F',
}

const longestSide = 4096
/** Pictures a second, of a still and of a moving kind. */
export const fastestFps = { jpeg: 2, encoded: 60 }
const bitsPerPixel = 0.22
const bitrates = { lowest: 128_000, highest: 6_000_000 }

export const isSide = (length: unknown): length is number =>
  Number.isInteger(length) && Number(length) >= 1 && Number(length) <= longestSide

/** How the platform encodes such a video as it comes from the camera, if it can. */
export async function encoderConfigFor(video: CallVideoConfig): Promise<VideoEncoderConfig | undefined> {
  const { codec, width, height, fps } = video
  const codecString = videoCodecStrings[codec]
  if (!codecString || !globalThis.VideoEncoder || !globalThis.VideoFrame) return undefined
  if (!isSide(width) || !isSide(height) || !(fps > 0 && fps <= fastestFps.encoded)) return undefined
  const bitrate = Math.round(width * height * fps * bitsPerPixel)
  const wanted: VideoEncoderConfig = {
    codec: codecString,
    width,
    height,
    framerate: fps,
    latencyMode: 'realtime',
    bitrate: Math.min(bitrates.highest, Math.max(bitrates.lowest, bitrate)),
    ...(codec === 'h264' && { avc: { format: 'annexb' } }),
  }
  const { supported, config } = await VideoEncoder.isConfigSupported(wanted)
  const isUsable = supported && (codec !== 'h264' || config?.avc?.format === 'annexb')
  return isUsable ? wanted : undefined
}

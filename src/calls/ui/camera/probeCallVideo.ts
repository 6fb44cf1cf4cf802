/*
 * Finds out by trial what video this device can encode for a call. Moving pictures are asked of
 * the platform's encoders first, and only if VP8 is missing there does a still-picture fallback
 * get tried. Failures don't reach the caller as exceptions: they become an empty codec list with a
 * message.
 */
import { callVp8 } from '#platform/plugins/callVp8.ts'
import { errorMessage } from '#relay/errors.ts'
import type { CallVideoCodec } from '../../engine/callMessages.ts'
import type { CallVideoCapability } from './callCamera.ts'
import { encoderConfigFor } from './encoderConfig.ts'
import { PictureCanvas } from './pictures.ts'
import { vp8KeyframeFromWebp } from './vp8Keyframe.ts'

const tried = { width: 640, height: 480, fps: 10 }
const encoded = ['vp8', 'vp9', 'h264'] as const

/** What this phone can send of its camera; some voices want to see still pictures only. */
export async function probeCallVideo(jpegMode: boolean): Promise<CallVideoCapability> {
  try {
    const capability = jpegMode ? { codecs: stillCodecs() } : await movingCodecs()
    if (capability.codecs.length > 0) return capability
    return { codecs: [], message: '当前设备无法编码视频，已使用语音通话' }
  } catch (error) {
    return { codecs: [], message: errorMessage(error) }
  }
}

/**
 * `toDataURL` answers with PNG when it can't make the wanted type, which `export` turns into
 * undefined; one pixel is enough to see that.
 */
const stillCodecs = (): CallVideoCodec[] =>
  new PictureCanvas({ width: 1, height: 1 }).export('image/jpeg', 1) ? ['jpeg'] : []

async function movingCodecs(): Promise<CallVideoCapability> {
  const configs = await Promise.all(encoded.map((codec) => encoderConfigFor({ codec, ...tried })))
  const codecs = encoded.filter((_, at) => configs[at])
  const fallback = codecs.includes('vp8') ? undefined : vp8Fallback()
  return fallback ? { codecs: [...codecs, 'vp8'], fallback } : { codecs }
}

function vp8Fallback(): CallVideoCapability['fallback'] {
  if (callVp8()) return 'ios'
  const canvas = new PictureCanvas({ width: 16, height: 16 })
  try {
    // Throws unless the canvas really made a lossy WebP with a key frame in it.
    vp8KeyframeFromWebp(canvas.export('image/webp', 0.4) ?? '')
    return 'canvas'
  } catch {
    return undefined
  }
}

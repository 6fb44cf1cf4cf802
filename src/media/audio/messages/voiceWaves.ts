import { Recent } from '#shared/Recent.ts'
import { waveformLevels } from '#shared/voice/waveform.ts'
import { soundLength } from '../player/soundLength.ts'

export const voiceBubbleBars = 32

/** Longer recordings keep their made-up bars: decoded they would fill the memory, and silence packs a day into a moment. */
const mostDecodedBytes = 2 * 1024 * 1024
const longestDecodedSeconds = 300
/** Enough for the loudness, and gentle on the memory. */
const decodedRate = 8000

/** Bars that look like speech, always the same for the same file: for a recording that nobody has looked into yet. */
export function voiceWaveBars(fileId: string, count: number): number[] {
  let hash = 2_166_136_261
  for (let at = 0; at < fileId.length; at++) hash = Math.imul(hash ^ fileId.charCodeAt(at), 16_777_619) >>> 0
  return Array.from({ length: count }, (_, bar) => {
    hash = Math.imul(hash ^ (hash >>> 13), 1_274_126_177) >>> 0
    const chance = (hash % 1000) / 1000
    const envelope = 0.55 + 0.45 * Math.sin((bar / Math.max(1, count - 1)) * Math.PI)
    return 0.15 + 0.85 * Math.min(1, (0.25 + 0.75 * chance) * envelope)
  })
}

interface VoiceWave {
  /** How loud it is, 0 to 1. */
  levels: readonly number[]
  /** In seconds. */
  duration: number
}

const voiceWaveCache = new Recent<VoiceWave>(500)

export const knownVoiceWave = (fileId: string) => voiceWaveCache.get(fileId)

/** Looks into a recording for its bars and its length; nothing for a long one. */
export async function voiceWaveLevels(url: string, fileId: string): Promise<VoiceWave | undefined> {
  const known = voiceWaveCache.get(fileId)
  if (known) return known
  const sound = await (await fetch(url)).blob()
  if (sound.size > mostDecodedBytes || !((await soundLength(url)) <= longestDecodedSeconds)) return undefined
  const decoded = await new OfflineAudioContext(1, 1, decodedRate).decodeAudioData(await sound.arrayBuffer())
  const levels = waveformLevels(decoded.getChannelData(0), voiceBubbleBars)
  return voiceWaveCache.set(fileId, { levels, duration: decoded.duration })
}

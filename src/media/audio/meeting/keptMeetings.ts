import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { type RecorderFormat, recorderFormats } from '../recorder/recorderFormats.ts'
import { isRunning, markRunning } from '../recorder/runningRecordings.ts'
import { type UnfinishedRecordings, unfinishedRecordings } from '../recorder/unfinishedRecordings.ts'

/** What outlives the page of a meeting that is being recorded. */
export interface KeptMeeting {
  dir: string
  format: RecorderFormat
  totalMs: number
  segments: { index: number; hostPath?: string }[]
}

interface FoundMeeting extends KeptMeeting {
  /** The sound of the segments that didn't reach the computer, by their index. */
  sounds: Map<number, Blob>
}

/** Keeps a meeting until its minutes are asked for or its owner drops it: one for each conversation. */
export class KeptMeetings {
  constructor(
    private readonly store: KeyValueStore = keyValue,
    private readonly sounds: Pick<UnfinishedRecordings, 'add' | 'load' | 'remove'> = unfinishedRecordings,
  ) {}

  /** Says that the meeting goes on; the answer ends that. */
  begin = markRunning

  save(key: string, meeting: KeptMeeting) {
    this.store.set(nameOf(key), JSON.stringify(meeting))
  }

  /** Adds a piece to the sound of a segment. */
  addSound(key: string, index: number, at: number, piece: Blob, { format, totalMs }: KeptMeeting) {
    const { mimeType: mediaType, extension } = format
    const progress = { mediaType, extension, durationMs: totalMs, waveform: [] }
    this.sounds.add(soundKey(key, index), at, piece, progress).catch(() => {})
  }

  removeSound(key: string, index: number) {
    this.sounds.remove(soundKey(key, index)).catch(() => {})
  }

  async load(key: string): Promise<FoundMeeting | undefined> {
    const kept = this.#stored(key)
    if (!kept || (await isRunning(key))) return undefined
    const sounds = new Map<number, Blob>()
    let { totalMs } = kept
    for (const { index, hostPath } of kept.segments) {
      const sound = hostPath === undefined && (await this.sounds.load(soundKey(key, index)))
      if (!sound) continue
      sounds.set(index, sound.blob)
      totalMs = Math.max(totalMs, sound.durationMs)
    }
    const segments = kept.segments.filter(
      ({ index, hostPath }) => hostPath !== undefined || sounds.has(index),
    )
    return segments.length > 0 ? { ...kept, totalMs, segments, sounds } : undefined
  }

  #stored = (key: string) => readMeeting(parseJson(this.store.get(nameOf(key)) ?? ''))

  /** Drops the meetings whose keys begin so; their sound is dropped with all other recordings. */
  removeAll(start: string) {
    for (const name of this.store.keys()) if (name.startsWith(keyPrefix + start)) this.store.remove(name)
  }

  /** Drops that meeting, unless the next one of its conversation is kept in its place by now. */
  remove(key: string, { dir, segments }: { dir: string; segments: readonly { index: number }[] }) {
    if (this.#stored(key)?.dir !== dir) return
    this.store.remove(nameOf(key))
    for (const { index } of segments) this.removeSound(key, index)
  }
}

function readMeeting(value: unknown): KeptMeeting | undefined {
  if (!isRecord(value) || !isRecord(value.format) || typeof value.dir !== 'string') return undefined
  const { mimeType } = value.format
  const format = recorderFormats.find((known) => known.mimeType === mimeType)
  const segments = readRows(value.segments, (segment) => {
    if (!isRecord(segment) || !Number.isSafeInteger(segment.index)) return undefined
    const hostPath = filledText(segment.hostPath)
    return { index: Number(segment.index), ...(hostPath && { hostPath }) }
  })
  return format && { dir: value.dir, format, totalMs: finiteNumber(value.totalMs) ?? 0, segments }
}

const keyPrefix = 'tovra.meetingRecording.'
const nameOf = (key: string) => keyPrefix + key
const soundKey = (key: string, index: number) => `${key}|meeting|${index}`

export const keptMeetings = new KeptMeetings()

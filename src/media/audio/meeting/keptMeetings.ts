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
  key: string
  /** The sound of the segments that didn't reach the computer, by their index. */
  sounds: Map<number, Blob>
}

/** Under which key a meeting is kept; what is kept for its conversation begins with that one's key. */
export const meetingKey = (conversation: string, name: string) => `${conversation}|meeting|${name}`

/** Keeps each meeting until its minutes are asked for or its owner drops it. */
export class KeptMeetings {
  /** What gives up a meeting that this window still brings over, by its key. */
  readonly #offered = new Map<string, () => void>()

  constructor(
    private readonly store: KeyValueStore = keyValue,
    private readonly sounds: Pick<UnfinishedRecordings, 'add' | 'load' | 'remove'> = unfinishedRecordings,
    private readonly running = { isRunning, markRunning },
  ) {}

  /** Says that the meeting goes on; the answer ends that. */
  begin(key: string) {
    const end = this.running.markRunning(key)
    return () => {
      this.#offered.delete(key)
      end()
    }
  }

  /** Somebody who opens the conversation may have it all the same: then it is given up here. */
  offer(key: string, giveUp: () => void) {
    this.#offered.set(key, giveUp)
  }

  save(key: string, meeting: KeptMeeting) {
    this.store.set(nameOf(key), JSON.stringify(meeting))
  }

  /** Saves a meeting unless it was dropped meanwhile, as with its account. */
  update(key: string, meeting: KeptMeeting) {
    if (this.store.get(nameOf(key)) !== undefined) this.save(key, meeting)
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

  /** The first meeting of a conversation that nobody has in hand. */
  async load(conversation: string): Promise<FoundMeeting | undefined> {
    const start = nameOf(meetingKey(conversation, ''))
    // Earlier versions kept one for each conversation, under its key.
    const names = this.store.keys().filter((name) => name === nameOf(conversation) || name.startsWith(start))
    for (const name of names.sort()) {
      const found = await this.#load(name.slice(keyPrefix.length))
      if (found) return found
    }
    return undefined
  }

  async #load(key: string): Promise<FoundMeeting | undefined> {
    const giveUp = this.#offered.get(key)
    giveUp?.()
    const kept = readMeeting(parseJson(this.store.get(nameOf(key)) ?? ''))
    if (!kept || (!giveUp && (await this.running.isRunning(key)))) return undefined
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
    if (segments.length > 0) return { ...kept, key, totalMs, segments, sounds }
    this.store.remove(nameOf(key))
    return undefined
  }

  /** Drops the meetings whose keys begin so; their sound is dropped with all other recordings. */
  removeAll(start: string) {
    for (const name of this.store.keys()) if (name.startsWith(keyPrefix + start)) this.store.remove(name)
  }

  remove(key: string, segments: readonly { index: number }[]) {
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

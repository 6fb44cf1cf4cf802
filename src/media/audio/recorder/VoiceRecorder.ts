/*
 * Turns sound from the microphone into one draft at a time. A start opens the microphone, has its
 * stream enhanced and hands it to the recorder; pieces, levels and clock ticks then fill a
 * capture, and the recorder's end callback decides whether a draft, an error or nothing comes of
 * it. Stopping and cancelling a capture just ask for that end. Late answers are told apart by a
 * start number, compared after each wait, and by whether a capture is still the current one when
 * its sound ends. An owner attaches before it starts, because its key is copied into the capture.
 */
import { tr } from '#i18n/locale.ts'
import { type Clock, monotonicClock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'
import { asides } from '../microphone/asides.ts'
import { type EnhancedMic, enhanceMicStream } from '../microphone/enhanceMicStream.ts'
import { microphoneError } from '../microphone/microphoneError.ts'
import { type OpenMicrophone, openMicrophone } from '../microphone/openMicrophone.ts'
import { Releases } from '../Releases.ts'
import { emptyWaveform, RunningWaveform } from './RunningWaveform.ts'
import { type RecorderFormat, voiceRecorderFormat } from './recorderFormats.ts'
import { recordSound } from './recordSound.ts'
import {
  type UnfinishedRecording,
  type UnfinishedRecordings,
  unfinishedRecordings,
} from './unfinishedRecordings.ts'
import { watchLevel } from './watchLevel.ts'

export const maxVoiceRecordingMs = 30 * 60_000
export const voiceWarnAtMs = maxVoiceRecordingMs - 30_000
/**
 * In bytes, 18,874,368. Half an hour at 48,000 bits a second is about 10.8 million, so at that
 * rate the time runs out first.
 */
export const voiceMaxBytes = 18 * 1024 * 1024

/** Room for the sound that still arrives once a recording was told to end. */
const lastPieceBytes = 64 * 1024
/**
 * Each piece is stored as it comes, so a page that dies loses little more than the last quarter of
 * a second.
 */
const pieceMs = 250
const tickMs = 100

/** A finished recording. */
export interface VoiceDraft extends UnfinishedRecording {
  /** Plays the recording; whoever made the draft takes it back. */
  url: string
}

export interface VoiceRecorderView {
  /**
   * A recording passes through requesting, recording and stopping to preview or error. A recorder
   * that ends by itself skips stopping, and cancelling leads back to idle.
   */
  state: 'idle' | 'requesting' | 'recording' | 'stopping' | 'preview' | 'error'
  durationMs: number
  /** How loud it was so far, one value from 0 to 255 for each bar. */
  waveform: readonly number[]
  /** How loud it is right now, 0 to 255. */
  level: number
  draft: VoiceDraft | undefined
  error: Error | undefined
}

export interface VoiceRecorderNews {
  onDraft?: (draft: VoiceDraft) => void
  onError?: (error: Error) => void
  /** Half a minute before the longest recording ends. */
  onWarning?: () => void
  /** What was being recorded when its owner left. */
  onLeft?: (recording: UnfinishedRecording) => void
}

export interface VoiceRecorderParts {
  clock: Clock
  format: typeof voiceRecorderFormat
  openMicrophone: () => Promise<OpenMicrophone>
  enhance: (stream: MediaStream) => Promise<Pick<EnhancedMic, 'stream' | 'stop'>>
  record: typeof recordSound
  watchLevel: typeof watchLevel
  unfinished: Pick<UnfinishedRecordings, 'add' | 'begin' | 'remove'>
}

const device: VoiceRecorderParts = {
  clock: monotonicClock,
  format: voiceRecorderFormat,
  openMicrophone,
  enhance: enhanceMicStream,
  record: recordSound,
  watchLevel,
  unfinished: unfinishedRecordings,
}

/**
 * What one recording gathers. The callbacks hold on to it, so it can still be finished after the
 * recorder has let go of it.
 */
interface Capture {
  startedAt: number
  format: RecorderFormat
  /** Under which name the pieces are kept while it runs. */
  keptAs: string | undefined
  heard: RunningWaveform
  level: number
  bytes: number
  /**
   * The place of the next piece in the store. It begins at 0, which there clears an older
   * recording under the same key.
   */
  pieces: number
  isStopping: boolean
  /** Its sound isn't wanted any more. */
  isCancelled: boolean
  wasWarned: boolean
  endSound: () => void
  release: () => void
  /**
   * Set when the owner leaves, since its news are gone from the recorder by the time the sound
   * ends.
   */
  onLeft?: VoiceRecorderNews['onLeft']
}

const idle: VoiceRecorderView = {
  state: 'idle',
  durationMs: 0,
  waveform: emptyWaveform,
  level: 0,
  draft: undefined,
  error: undefined,
}

/** Records one voice message after the other. */
export class VoiceRecorder extends Store<VoiceRecorderView> {
  #news: VoiceRecorderNews | undefined
  /**
   * Read when a capture begins; attaching with another key doesn't move a recording that already
   * runs.
   */
  #keepAs: string | undefined
  #capture: Capture | undefined
  /**
   * Raised by each start, cancel and leave. A start that finds another number after a wait has
   * been overtaken.
   */
  #starts = 0

  constructor(
    private readonly parts: VoiceRecorderParts = device,
    private readonly bitsPerSecond?: number,
  ) {
    super(idle)
    // While the microphone opens, people speak already.
    this.subscribe(() => asides.tell(this, ['requesting', 'recording'].includes(this.snapshot().state)))
  }

  /**
   * Makes the recorder somebody's; the answer ends that and lets go of everything. With `keepAs` a recording that the
   * page doesn't live to finish is found under that key among the voice drafts.
   */
  attach(news: VoiceRecorderNews, keepAs?: string) {
    this.#news = news
    this.#keepAs = keepAs
    return () => {
      const capture = this.#capture
      // The order matters: the capture gets its onLeft and is detached before its sound is ended,
      // so that #finish treats it as left behind. The raised number stops a start that still waits
      // for the microphone.
      if (capture) capture.onLeft = news.onLeft
      this.#news = undefined
      this.#capture = undefined
      this.#starts++
      capture?.endSound()
      capture?.release()
      this.#dropDraft()
      this.change(idle)
    }
  }

  start = async () => {
    // While the microphone opens there is no capture yet, so the state has to be asked too.
    if (this.#capture || this.snapshot().state === 'requesting') return
    const start = ++this.#starts
    const isWanted = () => start === this.#starts
    this.#dropDraft()
    this.change({ ...idle, state: 'requesting' })
    const releases = new Releases()
    try {
      // Comes before the microphone, so nobody is asked for permission on a device that can't
      // record.
      const format = this.parts.format()
      if (!format) throw new Error(tr('此设备不支持语音录制格式'))
      const microphone = await this.parts.openMicrophone().catch((error: unknown) => {
        throw microphoneError(error)
      })
      releases.add(microphone.release)
      // The microphone may open long after the finger has left; it is closed again here, and the
      // state, which may belong to a newer start, isn't touched.
      if (!isWanted()) return releases.run()
      const enhanced = await this.parts.enhance(microphone.stream)
      releases.add(enhanced.stop)
      if (!isWanted()) return releases.run()
      for (const track of microphone.stream.getTracks())
        track.addEventListener('ended', this.stop, { once: true })
      this.#record(enhanced.stream, format, releases)
    } catch (error) {
      // Also reached when the recorder can't be made. The capture is set by then, and if it
      // stayed, every later start would be turned away.
      releases.run()
      if (!isWanted()) return
      this.#capture = undefined
      this.#fail(error)
    }
  }

  /** Ends the recording and keeps it. */
  stop = () => {
    const capture = this.#capture
    // Time, size, a lost track and the user can all ask for the end; the first one counts.
    if (!capture || capture.isStopping) return
    capture.isStopping = true
    this.change({ state: 'stopping', durationMs: this.#elapsed(capture) })
    capture.endSound()
  }

  /** Drops what is being recorded, else the last recording or its error. */
  cancel = () => {
    this.#starts++
    if (this.#capture) {
      // Marked before stopping, and also when a stop is already under way: #finish reads the mark
      // when the sound arrives. Until then the state is stopping, not idle.
      this.#capture.isCancelled = true
      this.stop()
    } else {
      this.#dropDraft()
      this.change(idle)
    }
  }

  #record(stream: MediaStream, format: RecorderFormat, releases: Releases) {
    const { clock } = this.parts
    const capture: Capture = {
      startedAt: clock.now(),
      format,
      keptAs: this.#keepAs,
      heard: new RunningWaveform(),
      level: 0,
      bytes: 0,
      pieces: 0,
      isStopping: false,
      isCancelled: false,
      wasWarned: false,
      endSound: () => {},
      release: releases.run,
    }
    this.#capture = capture
    // Marks the key as running, so that loading it gives nothing until the capture is released.
    if (capture.keptAs) releases.add(this.parts.unfinished.begin(capture.keptAs))
    releases.add(clock.every(tickMs, () => this.#tick(capture)))
    try {
      const hear = (level: number) => {
        capture.level = level
        // Levels that come after the stop no longer count for the bars.
        if (!capture.isStopping) capture.heard.add(level)
      }
      releases.add(this.parts.watchLevel(stream, hear))
    } catch {
      // The recording does without its bars.
    }
    capture.endSound = this.parts.record({
      stream,
      format,
      pieceMs,
      bitsPerSecond: this.bitsPerSecond,
      onPiece: (piece) => this.#take(capture, piece),
      onEnd: (sound, error) => this.#finish(capture, sound, error),
    })
    this.change({ state: 'recording' })
  }

  #tick(capture: Capture) {
    // Keeps the length shown at the stop from growing while the last sound is awaited.
    if (capture.isStopping) return
    const durationMs = this.#elapsed(capture)
    this.change({ durationMs, level: capture.level, waveform: capture.heard.bars() })
    if (durationMs >= voiceWarnAtMs && !capture.wasWarned) {
      capture.wasWarned = true
      this.#news?.onWarning?.()
    }
    if (durationMs >= maxVoiceRecordingMs) this.stop()
  }

  #take(capture: Capture, piece: Blob) {
    capture.bytes += piece.size
    // Stops at more than 18,808,832 bytes, because the recorder still delivers a piece after it is
    // told to end, and a sound above the full limit is refused.
    if (capture.bytes > voiceMaxBytes - lastPieceBytes) this.stop()
    if (!capture.keptAs || capture.isCancelled) return
    const { blob, ...progress } = this.#soFar(capture, piece)
    // A failed write doesn't disturb the recording. The store takes a piece only behind its
    // predecessor: if piece 3 fails, 4 and later ones are dropped too, and 0 to 2 remain playable.
    this.parts.unfinished.add(capture.keptAs, capture.pieces++, blob, progress).catch(() => {})
  }

  #finish(capture: Capture, sound: Blob, error: unknown) {
    const recording = this.#soFar(capture, sound)
    const isUsable = sound.size > 0 && sound.size <= voiceMaxBytes
    // A usable recording stays in the store, even with a draft made from it, until somebody has
    // saved it elsewhere.
    if (capture.isCancelled || !isUsable) this.#forget(capture)
    // Whoever recorded it has left: it isn't for the next one.
    if (capture !== this.#capture) {
      if (isUsable && !capture.isCancelled) capture.onLeft?.(recording)
      return
    }
    capture.release()
    // Cleared before the state changes, so that whoever hears of the change can start again at
    // once.
    this.#capture = undefined
    if (capture.isCancelled) return this.change(idle)
    // An error matters just when there is no sound; otherwise what was recorded becomes a draft in
    // spite of it.
    if (sound.size === 0) return this.#fail(error ?? new Error(tr('没有录到声音')))
    if (!isUsable) return this.#fail(new Error(tr('录音超过 12MB 上限')))
    const draft = { ...recording, url: URL.createObjectURL(sound) }
    const { durationMs, waveform } = draft
    this.change({ state: 'preview', draft, durationMs, waveform, level: 0 })
    this.#news?.onDraft?.(draft)
  }

  #soFar(capture: Capture, blob: Blob): UnfinishedRecording {
    const { format, heard } = capture
    // A piece may come without a type of its own; then the format that was asked for stands in.
    const mediaType = blob.type || format.mimeType
    const durationMs = this.#elapsed(capture)
    return { blob, mediaType, extension: format.extension, durationMs, waveform: heard.bars() }
  }

  /**
   * Held between 0 and the maximum: a tick that comes at 1,800,400 ms still gives 1,800,000.
   */
  #elapsed = ({ startedAt }: Capture) =>
    Math.min(maxVoiceRecordingMs, Math.max(0, this.parts.clock.now() - startedAt))

  #fail(reason: unknown) {
    const error = reason instanceof Error ? reason : new Error(tr('录音失败'))
    this.change({ state: 'error', error, level: 0 })
    this.#news?.onError?.(error)
  }

  /**
   * Uses the key from the capture, as the recorder may have another owner by now.
   */
  #forget({ keptAs }: Capture) {
    if (keptAs) this.parts.unfinished.remove(keptAs).catch(() => {})
  }

  /**
   * Frees the URL but leaves the draft in the view, so each caller has to change the state right
   * after.
   */
  #dropDraft() {
    const { draft } = this.snapshot()
    if (draft) URL.revokeObjectURL(draft.url)
  }
}

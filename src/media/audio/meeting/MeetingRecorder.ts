import { tr } from '#i18n/locale.ts'
import { type Clock, monotonicClock } from '#platform/clock.ts'
import { keepScreenOn } from '#platform/wakeLock.ts'
import { Store } from '#shared/Store.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'
import { microphoneError } from '../microphone/microphoneError.ts'
import { type OpenMicrophone, openMicrophone } from '../microphone/openMicrophone.ts'
import { Releases } from '../Releases.ts'
import { voiceRecorderFormat } from '../recorder/recorderFormats.ts'
import { recordSound } from '../recorder/recordSound.ts'
import { type KeptMeeting, type KeptMeetings, keptMeetings, meetingKey } from './keptMeetings.ts'
import {
  type MeetingCapture,
  type MeetingOwner,
  type MeetingReport,
  type MeetingSegment,
  meetingRecordName,
  restingCapture,
  segmentName,
} from './meetingCapture.ts'

export const meetingSegmentMs = 60 * 60_000
const pieceMs = 1000
const tickMs = 500

export interface MeetingView {
  state: 'idle' | 'requesting' | 'recording' | 'finishing' | 'error'
  durationMs: number
  segments: readonly MeetingSegment[]
  error: string | undefined
  /** The phone gives no sound at the moment, as during a call. */
  isMuted: boolean
}

interface MeetingRecorderParts {
  clock: Clock
  format: typeof voiceRecorderFormat
  openMicrophone: () => Promise<OpenMicrophone>
  record: typeof recordSound
  keepScreenOn: typeof keepScreenOn
  kept: Pick<
    KeptMeetings,
    'addSound' | 'begin' | 'load' | 'offer' | 'remove' | 'removeSound' | 'save' | 'update'
  >
}

const device: MeetingRecorderParts = {
  clock: monotonicClock,
  format: voiceRecorderFormat,
  openMicrophone,
  record: recordSound,
  keepScreenOn,
  kept: keptMeetings,
}

const idle: MeetingView = { state: 'idle', durationMs: 0, segments: [], error: undefined, isMuted: false }

const lostText = '麦克风连接中断，录音已停止（已录内容保留，可结束并整理）'
const cutShortText = '录音已停止（已录内容保留，可结束并整理）'

/** Records a meeting hour by hour; each hour goes to the computer as soon as it is over. */
export class MeetingRecorder extends Store<MeetingView> {
  #owner: MeetingOwner | undefined
  #keepAs: string | undefined
  #capture: MeetingCapture | undefined
  /** Meetings whose conversation was left before all of them lay on the computer. */
  readonly #left = new Set<MeetingCapture>()
  #starts = 0
  #isStarting = false
  /** Settles once a meeting that was cut short is back: a new one would take its place on the phone. */
  #comingBack = Promise.resolve()
  /** How often the computer came back. */
  #returns = 0

  constructor(private readonly parts: MeetingRecorderParts = device) {
    super(idle)
  }

  /**
   * Makes the recorder somebody's; the answer ends that. With `keepAs` a meeting that the page didn't live to finish
   * comes back: its sound is brought to the computer, and it can be finished.
   */
  attach(owner: MeetingOwner, keepAs?: string) {
    this.#owner = owner
    this.#keepAs = keepAs
    if (keepAs) this.#comingBack = this.#comeBack(owner, keepAs)
    const stopListening = owner.onBack(() => {
      this.#returns++
      this.retryFailed()
    })
    return () => {
      stopListening()
      this.#owner = undefined
      // What is kept of it belongs to whoever opens the conversation next.
      this.#leave(this.#giveUp)
      for (const capture of this.#left)
        if (capture.isFinishing && capture.keptAs)
          this.parts.kept.offer(capture.keptAs, () => this.#giveUp(capture))
    }
  }

  start = async () => {
    const owner = this.#owner
    if (!owner || this.#capture || this.#isStarting) return
    this.#isStarting = true
    const start = ++this.#starts
    const isWanted = () => start === this.#starts
    this.change({ ...idle, state: 'requesting' })
    const releases = new Releases()
    try {
      await this.#comingBack
      if (!isWanted() || this.#capture) return
      const format = this.parts.format()
      if (!format) throw new Error(tr('此设备不支持语音录制格式'))
      const { stream, release: closeMicrophone } = await this.parts.openMicrophone().catch((error) => {
        throw named(microphoneError(error), '无法访问麦克风')
      })
      releases.add(closeMicrophone)
      if (!isWanted()) return releases.run()
      const folder = await owner.resolveDir().catch((error) => {
        throw named(error, '无法确定上传目录')
      })
      if (!isWanted()) return releases.run()
      const name = meetingRecordName(new Date())
      const dir = `${withoutEnding(folder, '/\\')}/${name}`
      const keptAs = this.#keepAs && meetingKey(this.#keepAs, name)
      this.#begin(restingCapture(owner, keptAs, format, dir), stream, releases)
    } catch (error) {
      releases.run()
      if (!isWanted()) return
      this.#capture = undefined
      this.change({ ...idle, state: 'error', error: (error as Error).message })
    } finally {
      this.#isStarting = false
    }
  }

  /** Ends the meeting; its owner hears of it once all of it lies on the computer. */
  finish = () => {
    const capture = this.#capture
    if (!capture || capture.isFinishing) return
    capture.isFinishing = true
    capture.totalMs ??= this.#elapsed(capture)
    this.change({ state: 'finishing', durationMs: capture.totalMs, error: undefined })
    capture.release()
    capture.endSound()
    this.retryFailed()
    this.#complete(capture)
  }

  /** Drops the meeting. What lies on the computer stays there. */
  cancel = () =>
    this.#leave((capture) => {
      capture.isCancelled = true
      this.#forget(capture)
    })

  /**
   * Leaves the meeting, but what was recorded still goes to the computer, if need be when the conversation is opened
   * next. One whose minutes were asked for comes back then in any case.
   */
  stopForExit = () => {
    const capture = this.#capture
    this.#leave((capture) => {
      this.#left.add(capture)
      capture.totalMs ??= this.#elapsed(capture)
    })
    if (capture) this.#settleLeft(capture)
  }

  retryFailed = () => {
    for (const capture of [...this.#left, ...(this.#capture ? [this.#capture] : [])])
      for (const { index, status } of capture.segments)
        if (status === 'failed') void this.#upload(capture, index)
  }

  #begin(resting: MeetingCapture, stream: MediaStream, releases: Releases) {
    const now = this.parts.clock.now()
    const capture: MeetingCapture = {
      ...resting,
      stream,
      startedAt: now,
      segmentSince: now,
      release: releases.run,
    }
    this.#capture = capture
    this.#mark(capture)
    const tracks = stream.getTracks()
    const hearMute = () => {
      if (capture === this.#capture) this.change({ isMuted: tracks.some(({ muted }) => muted) })
    }
    for (const track of tracks) {
      track.addEventListener('ended', () => this.#fail(capture, new Error(tr(lostText))), { once: true })
      for (const change of ['mute', 'unmute']) track.addEventListener(change, hearMute)
    }
    hearMute()
    this.#startSegment(capture)
    releases.add(this.parts.keepScreenOn())
    releases.add(this.parts.clock.every(tickMs, () => this.#tick(capture)))
    this.change({ state: 'recording' })
  }

  #tick(capture: MeetingCapture) {
    this.change({ durationMs: this.#elapsed(capture) })
    if (this.parts.clock.now() - capture.segmentSince < meetingSegmentMs) return
    capture.endSound()
    try {
      this.#startSegment(capture)
    } catch (error) {
      this.#fail(capture, named(error, '录音失败'))
    }
  }

  #startSegment(capture: MeetingCapture) {
    const { format, stream } = capture
    const index = (capture.segments.at(-1)?.index ?? 0) + 1
    const name = segmentName(index, format)
    let pieces = 0
    const endSound = this.parts.record({
      stream: stream!,
      format,
      pieceMs,
      onPiece: (piece) => {
        if (capture.keptAs)
          this.parts.kept.addSound(capture.keptAs, index, pieces++, piece, this.#soFar(capture))
      },
      onEnd: (sound, error) => this.#segmentEnded(capture, index, sound, error),
    })
    capture.endSound = endSound
    capture.open = index
    capture.segmentSince = this.parts.clock.now()
    this.#show(capture, [...capture.segments, { index, name, status: 'recording' }])
  }

  #segmentEnded(capture: MeetingCapture, index: number, blob: Blob, error: unknown) {
    const wasLast = capture.open === index
    if (wasLast) capture.open = undefined
    if (capture.isCancelled) return
    if (blob.size > 0) {
      this.#update(capture, index, { blob })
      void this.#upload(capture, index)
    } else {
      this.#show(
        capture,
        capture.segments.filter((segment) => segment.index !== index),
      )
      this.#settleLeft(capture)
    }
    if (!wasLast) return
    if (capture.isFinishing) this.#complete(capture)
    else if (capture.totalMs === undefined) this.#fail(capture, named(error, lostText))
  }

  async #upload(capture: MeetingCapture, index: number) {
    const { blob, name } = capture.segments.find((segment) => segment.index === index) ?? {}
    if (!blob || !name) return
    this.#update(capture, index, { status: 'uploading', error: undefined })
    const returns = this.#returns
    try {
      const file = new File([blob], name, { type: blob.type || capture.format.mimeType })
      const { path } = await capture.owner.upload(file, capture.dir, capture.stop.signal)
      if (capture.stop.signal.aborted) return
      this.#update(capture, index, { status: 'uploaded', hostPath: path, blob: undefined })
      if (capture.keptAs && !this.#left.has(capture)) this.parts.kept.removeSound(capture.keptAs, index)
      this.#complete(capture)
    } catch (error) {
      this.#update(capture, index, { status: 'failed', error: messageOf(error) })
      // What was lost with the line may be noticed only after its return.
      if (returns !== this.#returns && capture === this.#capture) void this.#upload(capture, index)
    }
    this.#settleLeft(capture)
  }

  #complete(capture: MeetingCapture) {
    if (capture !== this.#capture || !capture.isFinishing || capture.open !== undefined) return
    const { segments, totalMs = 0 } = capture
    if (segments.length === 0) return this.#fail(capture, new Error(tr('没有录到声音')))
    const paths = segments.flatMap(({ hostPath }) => hostPath ?? [])
    if (paths.length < segments.length) return
    this.#capture = undefined
    this.change(idle)
    void this.#report(capture, { paths, segmentCount: segments.length, totalDurationMs: totalMs })
  }

  async #report(capture: MeetingCapture, report: MeetingReport) {
    try {
      await capture.owner.onComplete(report)
      this.#forget(capture)
    } catch {
      // It comes back when the conversation is opened next.
      capture.unmark()
    }
  }

  /** The phone forgets one that was left once all of it lies on the computer, unless its minutes were asked for. */
  #settleLeft(capture: MeetingCapture) {
    const { isFinishing, open, segments } = capture
    const isUnderWay = open !== undefined || segments.some(({ status }) => status === 'uploading')
    if (!this.#left.has(capture) || isUnderWay) return
    const isSafe = segments.every(({ status }) => status === 'uploaded')
    if (isSafe && !(isFinishing && segments.length > 0)) {
      this.#left.delete(capture)
      return this.#forget(capture)
    }
    if (capture.owner !== this.#owner) return this.#putAside(capture)
    // The conversation is still there, out of sight. Where the next meeting has begun, this one goes on trying.
    if (this.#capture || this.#isStarting) return isSafe ? this.#putAside(capture) : capture.unmark()
    this.#left.delete(capture)
    capture.isFinishing = false
    this.#capture = capture
    this.change({ state: 'error', error: tr(cutShortText), durationMs: capture.totalMs!, segments })
  }

  /** Leaves one to whoever opens the conversation next. */
  #putAside(capture: MeetingCapture) {
    this.#left.delete(capture)
    if (capture.keptAs) this.parts.kept.update(capture.keptAs, this.#soFar(capture))
    capture.unmark()
  }

  /** The same while it is still under way. */
  #giveUp = (capture: MeetingCapture) => {
    capture.isCancelled = true
    capture.stop.abort()
    this.#putAside(capture)
  }

  /** Nothing more is recorded; what there is stays, and can be finished. */
  #fail(capture: MeetingCapture, error: Error) {
    if (capture !== this.#capture) return
    capture.totalMs ??= this.#elapsed(capture)
    capture.release()
    capture.endSound()
    this.change({ state: 'error', error: error.message, durationMs: capture.totalMs })
    capture.owner.onError?.(error)
  }

  #leave(settle: (capture: MeetingCapture) => void) {
    this.#starts++
    const capture = this.#capture
    this.#capture = undefined
    if (capture) {
      settle(capture)
      capture.release()
      capture.endSound()
    }
    this.change(idle)
  }

  async #comeBack(owner: MeetingOwner, keepAs: string) {
    const found = await this.parts.kept.load(keepAs).catch(() => undefined)
    if (!found || this.#capture || owner !== this.#owner) return
    const { key, format, dir, totalMs, sounds } = found
    const segments = found.segments.map(({ index, hostPath }): MeetingSegment => {
      const name = segmentName(index, format)
      return hostPath === undefined
        ? { index, name, status: 'failed', blob: sounds.get(index) }
        : { index, name, status: 'uploaded', hostPath }
    })
    this.#capture = { ...restingCapture(owner, key, format, dir), segments, totalMs }
    this.#mark(this.#capture)
    this.change({ state: 'error', error: tr(cutShortText), durationMs: totalMs, segments })
    this.retryFailed()
  }

  #update(capture: MeetingCapture, index: number, changes: Partial<MeetingSegment>) {
    this.#show(
      capture,
      capture.segments.map((segment) => (segment.index === index ? { ...segment, ...changes } : segment)),
    )
  }

  #show(capture: MeetingCapture, segments: readonly MeetingSegment[]) {
    capture.segments = segments
    if (capture !== this.#capture) return
    this.change({ segments })
    if (capture.keptAs) this.parts.kept.save(capture.keptAs, this.#soFar(capture))
  }

  /** As long as it is in these hands, no other window brings it back. */
  #mark(capture: MeetingCapture) {
    if (capture.keptAs) capture.unmark = this.parts.kept.begin(capture.keptAs)
  }

  #soFar(capture: MeetingCapture): KeptMeeting {
    const { dir, format, segments } = capture
    return {
      dir,
      format,
      totalMs: capture.totalMs ?? this.#elapsed(capture),
      segments: segments.map(({ index, hostPath }) => ({ index, ...(hostPath && { hostPath }) })),
    }
  }

  #forget(capture: MeetingCapture) {
    if (capture.keptAs) this.parts.kept.remove(capture.keptAs, capture.segments)
    capture.keptAs = undefined
    capture.unmark()
  }

  #elapsed = ({ startedAt }: MeetingCapture) => this.parts.clock.now() - startedAt
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error ?? ''))

/** The error itself when it says something, else one with this text. */
const named = (error: unknown, text: string) => new Error(messageOf(error) || tr(text), { cause: error })

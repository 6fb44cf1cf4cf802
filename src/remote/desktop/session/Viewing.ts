import { type Clock, inTime } from '#platform/clock.ts'
import { checkRemoteDesktopReply, type RemoteDesktopMethod } from '../protocol/remoteDesktop.ts'
import { initialRemoteDesktopSnapshot, type RemoteDesktopSnapshot } from './snapshot.ts'
import type { SwitchValues } from './switchKinds.ts'

/** Asks the computer, the own one or a friend's; the answer is its reply. */
export type RemoteDesktopCommand = (
  method: RemoteDesktopMethod,
  params: Record<string, unknown>,
) => Promise<unknown>

export type StreamSink = (stream: MediaStream | undefined) => void

export type CreatePeer = (configuration: RTCConfiguration) => RTCPeerConnection

/** What a viewing needs from outside. */
interface ViewingMeans {
  command: RemoteDesktopCommand
  changed: (snapshot: RemoteDesktopSnapshot) => void
  video: StreamSink
  createPeer: CreatePeer
  audio?: StreamSink
  clock: Clock
  /** Measures how long something takes. */
  stopwatch: Clock
}

/** How long the computer may take to answer. */
export const patienceMs = 20_000

/** Somebody looks at a computer: what its connections share, and what outlives each of them. */
export class Viewing {
  snapshot = initialRemoteDesktopSnapshot
  /** The number of the last input that was sent. */
  lastSeq = 0
  /** What the computer changed since somebody asked for the connection; a reconnection brings it back. */
  chosen: Partial<SwitchValues> = {}
  isClosed = false

  constructor(readonly means: ViewingMeans) {}

  update(fields: Partial<RemoteDesktopSnapshot>) {
    if (this.isClosed) return
    this.snapshot = { ...this.snapshot, ...fields }
    this.means.changed(this.snapshot)
  }

  /** Says no more to anybody. */
  close() {
    this.isClosed = true
    this.snapshot = { ...this.snapshot, phase: 'closed' }
  }

  /** The reply, if the computer did what it was asked for; otherwise throws why not. */
  ask(method: RemoteDesktopMethod, params: Record<string, unknown> = {}) {
    const reply = this.means.command(method, params).then(checkRemoteDesktopReply)
    return this.inTime(reply, '电脑响应超时，请检查电脑是否在线。')
  }

  /** Throws the text when the answer takes too long. */
  async inTime<Answer extends object>(answer: Promise<Answer>, silence: string): Promise<Answer> {
    const given = await inTime(this.means.clock, patienceMs, answer, undefined)
    if (!given) throw new Error(silence)
    return given
  }
}

/** Whether the computer is changing what it shows, or may have done so without a word. */
export const isSwitching = (snapshot: RemoteDesktopSnapshot) =>
  snapshot.switchingDisplayId !== undefined ||
  snapshot.switchingQuality !== undefined ||
  snapshot.switchingFrameRate !== undefined

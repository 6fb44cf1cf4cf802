/*
 * Joins one peer connection, its control channel and the two media streams into a single state
 * that is either working, briefly lapsed or failed. Events from the peer and the channel end in
 * check(), which declares the connection up once picture and channel are both there, or in the
 * listener's failed. Inputs pass the gates here before the InputSender numbers and sends them, and
 * the Heartbeat reports which of them were carried out. That report decides whether a network
 * lapse can be ridden out. Failing does not clean up by itself: the owner has to call end().
 */
import {
  type RemoteControlRequest,
  readRemoteControlNotice,
  remoteControlChannelLabel,
} from '../protocol/controlChannel.ts'
import type { DesktopText } from '../protocol/remoteDesktop.ts'
import { isValidRemoteInput, type RemoteInput } from '../protocol/remoteInput.ts'
import { Heartbeat } from './Heartbeat.ts'
import { InputSender } from './InputSender.ts'
import { isSwitching, type StreamSink, type Viewing } from './Viewing.ts'

const longestLapseMs = 4000
const lostStates: RTCPeerConnectionState[] = ['disconnected', 'failed', 'closed']

interface Listener {
  /** Picture and input work. A lapse that was ridden out is not told. */
  connected: () => void
  /** Nothing more will come; a final failure is not worth another try. */
  failed: (message: DesktopText, isFinal?: boolean) => void
}

/** The way between the phone and the computer: the screen and its sound come in, inputs go out. */
export class Connection {
  /**
   * Removes all event listeners of this connection at once when it is aborted.
   */
  readonly #ending = new AbortController()
  readonly #channel: RTCDataChannel
  readonly #inputs: InputSender
  readonly #heartbeat: Heartbeat
  #screen: MediaStream | undefined
  #sound: MediaStream | undefined
  #stopDeadline = () => {}
  /**
   * Stays true after the first success, so coming back from a lapse does not call connected()
   * again.
   */
  #hasStood = false
  /** There while the network is away for a moment. */
  #endLapse: (() => void) | undefined

  constructor(
    readonly peer: RTCPeerConnection,
    private readonly viewing: Viewing,
    private readonly listener: Listener,
  ) {
    peer.addTransceiver('video', { direction: 'recvonly' })
    if (viewing.means.audio) peer.addTransceiver('audio', { direction: 'recvonly' })
    // Ordered delivery matters: a key's release must not overtake its press.
    const channel = peer.createDataChannel(remoteControlChannelLabel, { ordered: true })
    this.#channel = channel
    this.#inputs = new InputSender(channel, {
      stopwatch: viewing.means.stopwatch,
      numbers: viewing,
      congested: () => listener.failed('网络拥堵，控制输入已暂停。'),
    })
    this.#heartbeat = new Heartbeat(peer, channel, viewing, (message) => listener.failed(message))

    const { signal } = this.#ending
    channel.addEventListener('open', () => this.#opened(), { signal })
    channel.addEventListener('message', ({ data }) => this.#hear(data), { signal })
    channel.addEventListener('close', () => listener.failed('控制连接已断开。'), { signal })
    channel.addEventListener('error', () => listener.failed('控制连接失败。'), { signal })
    peer.addEventListener('track', (event) => this.#receive(event), { signal })
    peer.addEventListener('connectionstatechange', () => this.#stateChanged(), { signal })
  }

  /** Gives up with this message unless picture and input work by then. */
  expectWithin(ms: number, message: string) {
    // Only one deadline runs at a time; a new one cancels the one before.
    this.#stopDeadline()
    this.#stopDeadline = this.viewing.means.clock.after(ms, () => this.listener.failed(message))
  }

  /** Looks whether everything that is needed is there. */
  check() {
    // Called after each event that could complete the connection, in whatever order they come;
    // sound is not waited for.
    if (this.#endLapse || !this.#screen || this.#channel.readyState !== 'open') return
    if (lostStates.includes(this.peer.connectionState)) return
    // Comes before the look at the phase, so a deadline set after the connection already stood is
    // cancelled as well.
    this.#stopDeadline()
    if (this.viewing.snapshot.phase === 'connected') return
    this.viewing.update({ phase: 'connected', message: '已连接' })
    if (this.#hasStood) return
    this.#hasStood = true
    this.listener.connected()
  }

  input(event: RemoteInput): boolean {
    // False tells the caller that the input was not sent. Nothing is queued during a lapse, since
    // it would be carried out late.
    if (this.#endLapse || this.#channel.readyState !== 'open' || !isValidRemoteInput(event)) return false
    // A release still passes during a switch, so that held keys and buttons can be let go.
    if (event.type !== 'release' && isSwitching(this.viewing.snapshot)) return false
    return this.#inputs.send(event)
  }

  /**
   * True only means that the wish was handed to the channel. It bypasses the InputSender, so it
   * takes no input number.
   */
  setSystemAudio(isEnabled: boolean): boolean {
    if (!this.#sound || !this.viewing.snapshot.systemAudio || this.#channel.readyState !== 'open')
      return false
    const wish: RemoteControlRequest = { type: 'system-audio', enabled: isEnabled }
    try {
      this.#channel.send(JSON.stringify(wish))
      return true
    } catch {
      return false
    }
  }

  end() {
    // Goes first: closing the channel below would otherwise be reported as a failure.
    this.#ending.abort()
    this.#endLapse?.()
    this.#stopDeadline()
    this.#heartbeat.stop()
    // Sends a last release, so it has to run while the channel is still open.
    this.#inputs.end()
    this.#channel.close()
    this.peer.close()
    const { audio, video } = this.viewing.means
    takeAway(this.#sound, audio)
    takeAway(this.#screen, video)
  }

  #opened() {
    // Starts from a clean slate: nothing held on the computer from before stays pressed.
    this.input({ type: 'release' })
    this.#heartbeat.start()
    this.check()
  }

  #hear(data: unknown) {
    const notice = readRemoteControlNotice(data)
    if (notice?.type === 'pong') this.#heartbeat.hear(notice)
    else if (notice?.type === 'error')
      this.listener.failed(notice.message ? { said: notice.message } : '电脑拒绝了控制输入。', true)
    else if (notice && this.viewing.means.audio) this.viewing.update({ systemAudio: notice.state })
  }

  #receive({ track, streams }: RTCTrackEvent) {
    const { audio, video } = this.viewing.means
    const { signal } = this.#ending
    if (track.kind === 'video') {
      // A track may come without a stream, and the video sink needs one, so it is wrapped.
      this.#screen = streams[0] ?? new MediaStream([track])
      video(this.#screen)
      track.addEventListener('ended', () => this.listener.failed('屏幕共享已结束。', true), { signal })
      this.check()
    } else if (audio) {
      this.#sound = new MediaStream([track])
      audio(this.#sound)
      track.addEventListener('ended', () => this.#soundEnded(), { signal })
    }
  }

  /**
   * The end of the sound only changes what is shown; the end of the video fails the connection for
   * good.
   */
  #soundEnded() {
    this.#sound = undefined
    this.viewing.means.audio?.(undefined)
    this.viewing.update({ systemAudio: 'unavailable' })
  }

  #stateChanged() {
    const { connectionState } = this.peer
    if (connectionState === 'failed') this.listener.failed('网络连接失败。')
    else if (connectionState === 'closed') this.listener.failed('网络连接已关闭。')
    else if (connectionState === 'disconnected') this.#interrupted()
    else if (connectionState === 'connected') {
      // The lapse has to be cleared before check(), which returns at once while one is set.
      this.#endLapse?.()
      this.#endLapse = undefined
      this.check()
    }
  }

  /** A short lapse does no harm as long as the computer has done all it was asked for and holds nothing. */
  #interrupted() {
    if (this.#endLapse) return
    // A waiting move would otherwise be sent by its timer in the middle of the lapse.
    this.#inputs.dropHover()
    const giveUp = () => this.listener.failed('网络连接中断，控制输入已暂停。')
    // If a key is down or an input unconfirmed, nobody knows what the computer does meanwhile, so
    // the connection is given up at once instead of after 4 s.
    if (!this.#isAtRest()) return giveUp()
    this.#endLapse = this.viewing.means.clock.after(longestLapseMs, giveUp)
    this.viewing.update({ phase: 'reconnecting', message: '网络暂时中断，正在恢复连接…' })
  }

  #isAtRest() {
    const { snapshot, lastSeq } = this.viewing
    return (
      snapshot.phase === 'connected' &&
      !isSwitching(snapshot) &&
      this.#heartbeat.appliedSeq === lastSeq &&
      this.#inputs.holdsNothing &&
      this.#channel.readyState === 'open' &&
      this.#channel.bufferedAmount === 0
    )
  }
}

/**
 * Stops the tracks as well as emptying the sink, since a sink that lets go of a stream does not
 * stop what feeds it.
 */
function takeAway(stream: MediaStream | undefined, sink: StreamSink | undefined) {
  if (!stream) return
  for (const track of stream.getTracks()) track.stop()
  sink?.(undefined)
}

/*
 * Negotiates a receive-only WebRTC video and pairs its pictures with packets from a data channel.
 * start asks for ICE servers, sends an offer and applies the answer; after that, timers send
 * heartbeats and watch for silence. Pictures reach #look and packets reach #hear, in either order,
 * and both call #present, which shows a picture only when number, size and stream agree. A broken
 * connection, a refused request or a long silence goes through #fail, which stops everything
 * before it calls fallback.
 */
import { type Clock, inTime, monotonicClock } from '#platform/clock.ts'
import { randomId } from '#platform/randomId.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { type VideoPicture, VideoPictures } from './VideoPictures.ts'
import { type FramePacket, readVideoPacket } from './videoPacket.ts'

/** What the phone asks of the computer about a video. */
type BrowserVideoAction =
  | { action: 'ice' }
  | { action: 'start'; offer: { type: 'offer'; sdp: string } }
  | { action: 'heartbeat' | 'stop'; streamId: string }

/**
 * Nobody waits for the answer to "stop", so it has no entry in patienceMs and can't be passed to
 * #ask.
 */
type AnsweredAction =
  Exclude<BrowserVideoAction, { streamId: string }> | { action: 'heartbeat'; streamId: string }

interface Options<Frame> {
  /** Brings the action to the computer, whose answer it gives back. */
  signal: (video: BrowserVideoAction, requestId?: string) => Promise<unknown>
  readFrame: (frame: unknown) => Frame | undefined
  /** What the computer says of itself meanwhile. */
  state?: (state: unknown) => void
  /** Each new picture, once it is shown. */
  frame: (frame: Frame) => void
  /** The video is over, or there is none. */
  fallback: () => void
}

/** What a test plays itself. */
interface Surroundings {
  clock: Clock
  createPeer: (iceServers: RTCIceServer[]) => RTCPeerConnection
  createPictures: (
    ...listener: ConstructorParameters<typeof VideoPictures>
  ) => Pick<VideoPictures, 'attach' | 'play' | 'show' | 'still' | 'stop'>
}

const channelName = 'tovra-browser-video-v1'
const patienceMs = { ice: 12_000, start: 20_000, heartbeat: 8000, gathering: 3000 }
const heartbeatMs = 10_000
/**
 * Silence is measured only at these ticks and must exceed its limit: after a match at 0 ms, the
 * tick at 8000 still passes and the one at 10 000 ends the video.
 */
const lookMs = 2000
/** So long without a picture that is known: before the first one, and after it. */
const silenceMs = { first: 15_000, later: 8000 }
const mostPackets = 64

const browser: Surroundings = {
  clock: monotonicClock,
  createPeer: (iceServers) => new RTCPeerConnection({ iceServers }),
  createPictures: (listener) => new VideoPictures(listener),
}

/**
 * The live picture of a browser elsewhere. Each picture carries a number, under which the computer tells what it shows.
 * Used once: whatever goes wrong ends it, and single pictures take over.
 */
export class BrowserVideoReceiver<Frame> {
  #isStopped = false
  #peer: RTCPeerConnection | undefined
  #channel: RTCDataChannel | undefined
  #pictures: ReturnType<Surroundings['createPictures']> | undefined
  #place: HTMLElement | undefined
  #streamId: string | undefined
  /**
   * Keyed by sequence. Until #streamId is known, packets of any stream may stand here.
   */
  readonly #packets = new Map<number, FramePacket & { streamId: string }>()
  #seen: VideoPicture | undefined
  #shown: { sequence: number; frame: Frame } | undefined
  /**
   * False from the arrival of a picture until its packet is found, so currentFrame never names the
   * page of an older picture.
   */
  #isCurrent = false
  #matchedAt = 0
  #isAsking = false
  #stopWaiting = () => {}
  #timers: (() => void)[] = []

  constructor(
    private readonly options: Options<Frame>,
    private readonly around: Surroundings = browser,
  ) {}

  static supported = () =>
    'RTCPeerConnection' in globalThis &&
    'document' in globalThis &&
    'requestVideoFrameCallback' in HTMLVideoElement.prototype

  /** There was a picture, and more are on their way. */
  get active() {
    return !this.#isStopped && this.#shown !== undefined
  }

  /** What the latest picture shows, unless that isn't known yet. */
  currentFrame = () => (this.#isCurrent && !this.#isStopped ? this.#shown?.frame : undefined)

  still = () => this.#pictures?.still() ?? ''

  attach = (place: HTMLElement | undefined) => {
    // Kept because a place may be given before #open has created the pictures, which then attaches
    // them to it.
    this.#place = place
    this.#pictures?.attach(place)
  }

  start = async () => {
    try {
      await this.#connect()
    } catch {
      this.#fail()
    }
  }

  async #connect() {
    const ice = await this.#ask({ action: 'ice' })
    // stop can be called during each wait, so the flag is looked at again before going on;
    // otherwise a peer would be opened that nobody closes.
    if (this.#isStopped) return
    if (!Array.isArray(ice.iceServers)) throw new Error('video_unsupported')
    const peer = this.#open(ice.iceServers)
    // #open has already added the transceiver and the data channel, so the offer contains both.
    await peer.setLocalDescription(await peer.createOffer())
    await this.#gathered(peer)
    if (this.#isStopped) return
    const { sdp } = peer.localDescription ?? {}
    if (!sdp) throw new Error('missing_offer')
    const { answer, streamId } = await this.#ask(
      { action: 'start', offer: { type: 'offer', sdp } },
      randomId(),
    )
    if (this.#isStopped) return
    const stream = filledText(streamId)
    if (!stream || !isRecord(answer)) throw new Error('missing_answer')
    this.#streamId = stream
    // Drops what was heard of other streams before the name was known; from here on #hear keeps
    // them out itself.
    for (const [sequence, packet] of this.#packets)
      if (packet.streamId !== stream) this.#packets.delete(sequence)
    await peer.setRemoteDescription(answer as unknown as RTCSessionDescriptionInit)
    if (!this.#isStopped) this.#watch()
  }

  /** The computer's answer about the video; fails when it takes too long or says no. */
  async #ask(video: AnsweredAction, requestId?: string) {
    const asked = this.options.signal(video, requestId)
    // Listens to the reply apart from the time limit below, because a start that is answered too
    // late still has to be ended on the computer.
    if (video.action === 'start') void asked.then((reply) => this.#endLate(reply)).catch(() => {})
    const reply = await inTime(this.around.clock, patienceMs[video.action], asked, undefined)
    if (!isRecord(reply) || reply.ok !== true) throw new Error('browser_video_timeout')
    if (video.action === 'heartbeat' && reply.state && !this.#isStopped) this.options.state?.(reply.state)
    return isRecord(reply.video) ? reply.video : {}
  }

  /** A video that begins after nobody waits for it any more is ended. */
  #endLate(reply: unknown) {
    const streamId = isRecord(reply) && isRecord(reply.video) ? filledText(reply.video.streamId) : undefined
    // While the receiver still runs, #connect takes the name and stop ends the stream later. Once
    // stopped, #connect returns without storing it, so the end is told here, and only once.
    if (this.#isStopped && streamId) this.#tellEnd(streamId)
  }

  #tellEnd(streamId: string) {
    this.options.signal({ action: 'stop', streamId }).catch(() => {})
  }

  #open(iceServers: RTCIceServer[]) {
    const fail = () => this.#fail()
    const peer = this.around.createPeer(iceServers)
    this.#peer = peer
    const pictures = this.around.createPictures({ picture: (picture) => this.#look(picture), failed: fail })
    this.#pictures = pictures
    pictures.attach(this.#place)
    peer.addTransceiver('video', { direction: 'recvonly' })
    const channel = peer.createDataChannel(channelName, { ordered: true })
    this.#channel = channel
    channel.onmessage = ({ data }) => this.#hear(data)
    channel.onclose = fail
    channel.onerror = fail
    peer.onconnectionstatechange = () => {
      if (peer.connectionState === 'failed' || peer.connectionState === 'closed') fail()
    }
    peer.ontrack = ({ track, streams }) => {
      track.onended = fail
      pictures.play(streams[0] ?? new MediaStream([track])).catch(fail)
    }
    return peer
  }

  /** The offer carries all addresses that are found soon. */
  #gathered(peer: RTCPeerConnection) {
    // Resolves when gathering is complete, when 3 seconds are over, or when stop calls
    // #stopWaiting. It never rejects: after the time limit the offer goes out with the addresses
    // found so far.
    return new Promise<void>((resolve) => {
      const disarm = this.around.clock.after(patienceMs.gathering, resolve)
      this.#stopWaiting = () => {
        disarm()
        resolve()
      }
      const look = () => peer.iceGatheringState === 'complete' && this.#stopWaiting()
      peer.onicegatheringstatechange = look
      look()
    })
  }

  #watch() {
    const { clock } = this.around
    // Nothing has matched yet; this gives the first picture its full time from the moment the
    // answer was applied.
    this.#matchedAt = clock.now()
    this.#timers = [
      clock.every(heartbeatMs, () => void this.#beat()),
      clock.every(lookMs, () => {
        const silence = clock.now() - this.#matchedAt
        if (silence > (this.#shown ? silenceMs.later : silenceMs.first)) this.#fail()
      }),
    ]
  }

  async #beat() {
    // One heartbeat at a time; a tick that comes while an answer is outstanding is skipped.
    if (this.#isAsking || !this.#streamId) return
    this.#isAsking = true
    await this.#ask({ action: 'heartbeat', streamId: this.#streamId }).catch(() => this.#fail())
    this.#isAsking = false
  }

  #hear(message: unknown) {
    const packet = this.#isStopped ? undefined : readVideoPacket(message)
    if (!packet || (this.#streamId && packet.streamId !== this.#streamId)) return
    if (packet.type === 'closed') return this.#fail()
    if (packet.type === 'state') {
      // State is dropped until the stream's name is known, since it might belong to another
      // stream. Frame packets are kept instead and sorted out in #connect.
      if (this.#streamId) this.options.state?.(packet.state)
      return
    }
    this.#packets.set(packet.sequence, packet)
    // A Map lists its keys in the order of insertion, so the first is the oldest: with packets 0
    // to 64 stored, 0 goes. Setting a number again doesn't move it to the end.
    if (this.#packets.size > mostPackets) this.#packets.delete(this.#packets.keys().next().value!)
    this.#present()
  }

  #look(picture: VideoPicture) {
    this.#isCurrent = false
    this.#seen = picture
    this.#present()
  }

  /** Shows the latest picture once it is known what that is. */
  #present() {
    const { sequence, width, height } = this.#seen ?? {}
    const packet = sequence === undefined ? undefined : this.#packets.get(sequence)
    // Leaves everything as it is when a half is missing; the next picture or packet tries again.
    // Differing sizes count as no match, because the packet then describes a picture of another
    // layout.
    if (!packet || !this.#streamId || packet.videoWidth !== width || packet.videoHeight !== height) return
    // The same number can come again, with a repeated picture or packet. It is drawn anew and
    // counts against silence, but its frame is reused and not reported a second time.
    const isNew = packet.sequence !== this.#shown?.sequence
    const frame = isNew ? this.options.readFrame(packet.frame) : this.#shown?.frame
    if (!frame) return
    try {
      this.#pictures!.show(packet.contentWidth, packet.contentHeight)
    } catch {
      return this.#fail()
    }
    this.#shown = { sequence: packet.sequence, frame }
    this.#isCurrent = true
    this.#matchedAt = this.around.clock.now()
    if (!isNew) return
    if (packet.state) this.options.state?.(packet.state)
    // The state callback just before may have called stop, after which no frame may be reported.
    if (!this.#isStopped) this.options.frame(frame)
  }

  stop = () => {
    if (this.#isStopped) return
    // Set first, so that anything called below that leads back to stop or #fail returns at once.
    this.#isStopped = true
    for (const stop of this.#timers) stop()
    this.#stopWaiting()
    // The handlers go before the closing, or closing the channel and the peer here would look like
    // a failure.
    if (this.#channel) Object.assign(this.#channel, { onmessage: null, onclose: null, onerror: null })
    if (this.#peer) Object.assign(this.#peer, { onconnectionstatechange: null, ontrack: null })
    this.#channel?.close()
    this.#peer?.close()
    this.#pictures?.stop()
    this.#packets.clear()
    if (this.#streamId) this.#tellEnd(this.#streamId)
  }

  /**
   * A stop by the owner sets the flag too, so fallback is called at most once and never after the
   * owner has left.
   */
  #fail() {
    if (this.#isStopped) return
    this.stop()
    this.options.fallback()
  }
}

/*
 * Plays the far end of a remote desktop, so that RemoteDesktopController can be tested without a
 * network, a browser's WebRTC or passing time. lookAtDesktop gives the controller a manual clock,
 * a table of answers to its commands and a factory of played peers, and records what it asks,
 * shows and sends. A test connects first, then changes answers, lets the peer change state or time
 * go by, and looks at the records. Each new peer has its own channel, so what was sent before a
 * reconnection stays with the old one.
 */
import { ManualClock } from '#platform/manualClock.ts'
import type { RemoteDesktopMethod } from '../protocol/remoteDesktop.ts'
import type { RemoteInput } from '../protocol/remoteInput.ts'
import { RemoteDesktopController } from './RemoteDesktopController.ts'
import type { RemoteDesktopSnapshot } from './snapshot.ts'

/**
 * Serves as offer and as answer alike. It already contains a candidate, matching the peer's
 * gathering state of "complete", and the empty last entry makes the text end with a line break.
 */
const sdp = [
  'm=video 9 UDP/TLS/RTP/SAVPF 96',
  'a=ice-ufrag:abcd',
  'a=candidate:1 1 udp 2113937151 f3a1.local 50000 typ host',
  '',
].join('\r\n')

interface Message {
  type: string
  seq?: number
  input?: RemoteInput
  sentAt?: number
  enabled?: boolean
}

class PlayedChannel extends EventTarget {
  readyState: RTCDataChannelState = 'connecting'
  /**
   * Sending doesn't change it; a test sets it to play a jammed connection.
   */
  bufferedAmount = 0
  readonly sent: Message[] = []

  send(text: string) {
    // A real channel throws too before it is open, so sending too early shows up in the tests.
    if (this.readyState !== 'open') throw new Error('not open')
    this.sent.push(JSON.parse(text))
  }

  close() {
    this.readyState = 'closed'
  }

  /** What was done on the computer, in its order. */
  get inputs() {
    // Messages without input, such as pings, fall out because flatMap drops the empty array.
    return this.sent.flatMap(({ input }) => input ?? [])
  }

  hear(message: object) {
    this.dispatchEvent(new MessageEvent('message', { data: JSON.stringify(message) }))
  }

  /** The computer answers the last ping; unless told otherwise it has done everything. */
  pong(appliedInputSeq = this.sent.findLast(({ seq }) => seq)?.seq) {
    // Its sentAt goes back unchanged. If the inputs sent had seq 1, 2 and 3, the default reports 3
    // as applied; a test that passes 2 plays a computer that lags behind by one.
    const ping = this.sent.findLast(({ type }) => type === 'ping')
    this.hear({ type: 'pong', sentAt: ping?.sentAt, appliedInputSeq })
  }
}

class PlayedTrack extends EventTarget {
  isStopped = false

  constructor(readonly kind: 'audio' | 'video') {
    super()
  }

  stop() {
    this.isStopped = true
  }
}

export class PlayedStream {
  constructor(private readonly tracks: PlayedTrack[]) {}

  getTracks = () => this.tracks
}

/** The phone's end of a connection; a test says what arrives. */
class PlayedPeer extends EventTarget {
  connectionState: RTCPeerConnectionState = 'new'
  signalingState = 'stable'
  readonly iceGatheringState = 'complete'
  localDescription: RTCSessionDescriptionInit | null = null
  remoteDescription: RTCSessionDescriptionInit | null = null
  readonly transceivers: string[] = []
  readonly channel = new PlayedChannel()
  stats = new Map<string, object>()

  constructor(readonly configuration: RTCConfiguration) {
    super()
  }

  addTransceiver(kind: string, { direction }: RTCRtpTransceiverInit) {
    this.transceivers.push(`${kind} ${direction}`)
  }

  createDataChannel = () => this.channel
  createOffer = async () => ({ type: 'offer', sdp }) as const
  getStats = async () => this.stats

  async setLocalDescription(description: RTCSessionDescriptionInit) {
    this.localDescription = description
  }

  async setRemoteDescription(description: RTCSessionDescriptionInit) {
    this.remoteDescription = description
  }

  /**
   * Like a browser's peer, it fires no connectionstatechange when closed from this side.
   */
  close() {
    this.connectionState = 'closed'
  }

  become(state: RTCPeerConnectionState) {
    this.connectionState = state
    this.dispatchEvent(new Event('connectionstatechange'))
  }

  receive(kind: 'audio' | 'video') {
    const track = new PlayedTrack(kind)
    // The picture brings its stream along, whereas sound comes as a bare track without one.
    const streams = kind === 'video' ? [new PlayedStream([track])] : []
    this.dispatchEvent(Object.assign(new Event('track'), { track, streams }))
    return track
  }

  openChannel() {
    // The state has to change before the event, since a listener may send at once and send checks
    // it.
    this.channel.readyState = 'open'
    this.channel.dispatchEvent(new Event('open'))
  }
}

const displays = [
  { id: 'left', name: 'Left', width: 1920, height: 1200 },
  { id: 'right', name: '', width: 1080, height: 1920 },
]

type Params = Record<string, unknown>

/** Never answers. */
export const silence = () => new Promise<never>(() => {})

/** Somebody looks at a computer whose answers and connections a test plays. */
export function lookAtDesktop({ withSound = false } = {}) {
  const clock = new ManualClock()
  const peers: PlayedPeer[] = []
  const asked: { method: string; params: Params }[] = []
  const screens: (MediaStream | undefined)[] = []
  const sounds: (MediaStream | undefined)[] = []
  const seen: RemoteDesktopSnapshot[] = []
  let sessions = 0

  // The settings of the played computer, shared by all its answers: a change writes to them and
  // replies with the whole, as later answers do.
  const shown = { displays, selectedDisplayId: 'left', quality: 'auto', frameRate: 30 }
  const change = (params: Params) => {
    // A command says displayId where a reply says selectedDisplayId. So { displayId: 'right' } is
    // stored and returned as selectedDisplayId: 'right', and other settings keep their names.
    const { displayId, ...settings } = params
    return { ok: true, ...Object.assign(shown, settings, displayId && { selectedDisplayId: displayId }) }
  }
  // Keyed by the full method name and replaceable through answer. Opening a session puts quality
  // and frame rate back to auto and 30, so a new connection has lost earlier choices unless the
  // controller asks again.
  const answers: Record<RemoteDesktopMethod, (params: Params) => unknown> = {
    'remote.desktop.status': () => ({
      ok: true,
      available: true,
      enabled: true,
      displays,
      platform: 'darwin',
      supportsDisplaySwitch: true,
      supportsQualitySwitch: true,
      supportsFrameRateSwitch: true,
    }),
    'remote.desktop.open': ({ displayId = 'left' }) => ({
      ok: true,
      sessionId: `session-${++sessions}`,
      iceServers: [],
      relayNode: 'cn',
      relayAvailable: false,
      expiresAt: clock.now() + 60_000,
      ...Object.assign(shown, { selectedDisplayId: displayId, quality: 'auto', frameRate: 30 }),
    }),
    'remote.desktop.exchange': () => ({ ok: true, answer: { type: 'answer', sdp } }),
    'remote.desktop.select-display': change,
    'remote.desktop.set-quality': change,
    'remote.desktop.set-frame-rate': change,
    'remote.desktop.close': () => ({ ok: true }),
  }

  const controller = new RemoteDesktopController(
    async (method, params) => {
      // Recorded before the answer is sought, so commands that are never answered are listed too.
      asked.push({ method: method.replace('remote.desktop.', ''), params })
      return answers[method](params)
    },
    (snapshot) => seen.push(snapshot),
    (stream) => screens.push(stream),
    (configuration) => {
      const peer = new PlayedPeer(configuration)
      peers.push(peer)
      return peer as unknown as RTCPeerConnection
    },
    withSound ? (stream) => sounds.push(stream) : undefined,
    { clock, stopwatch: clock },
  )

  const desktop = {
    controller,
    clock,
    peers,
    asked,
    screens,
    sounds,
    seen,
    // A getter, because a reconnection adds a peer and the same expression must then mean the new
    // one.
    get peer() {
      return peers.at(-1)!
    },
    get inputs() {
      return desktop.peer.channel.inputs
    },
    methods: () => asked.map(({ method }) => method),
    /** From now on the computer answers this. */
    answer(method: string, answer: (params: Params) => unknown) {
      answers[`remote.desktop.${method}` as RemoteDesktopMethod] = answer
    },
    /** The picture comes, and the computer takes input. */
    async arrive() {
      // Lets the pending answers through first, since there is no peer to act on until the session
      // has been opened. The last step lets the controller react before the test goes on.
      await clock.advance(0)
      desktop.peer.receive('video')
      desktop.peer.become('connected')
      desktop.peer.openChannel()
      await clock.advance(0)
    },
    /** Time goes by, and the computer is there all the while. */
    async stay(ms: number) {
      // Goes in steps of at most 2 seconds with a pong after each, as one long leap would look
      // like a computer that fell silent. 19,000 ms make nine full steps and one of 1000.
      for (let left = ms; left > 0; left -= 2000) {
        await clock.advance(Math.min(left, 2000))
        desktop.peer.channel.pong()
      }
    },
    async connect(displayId?: string) {
      // Not awaited, because arrive has to play the other end in the meantime.
      void controller.connect(displayId)
      await desktop.arrive()
    },
  }
  return desktop
}

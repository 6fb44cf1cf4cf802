/*
 * Keeps a ping going over the control channel and draws three things from the pongs: that the
 * computer is alive, how long the way takes, and which inputs were carried out. Each ping is
 * remembered under its sending time until its pong names that time again. Every beat that gets its
 * ping out also reads the peer's statistics for the route and picture rate. Nothing runs before
 * start() or after stop().
 */
import type { RemoteControlNotice, RemoteControlRequest } from '../protocol/controlChannel.ts'
import { ReceivedFrameRateMeter, selectedRoute } from '../protocol/statistics.ts'
import type { Viewing } from './Viewing.ts'

const beatMs = 2000
const longestSilenceMs = 12_000
const longestPingMs = 15_000

type Pong = RemoteControlNotice & { type: 'pong' }

/** Asks the computer every two seconds whether it is still there, and measures the connection. */
export class Heartbeat {
  /** The last input of which the computer said that it was carried out. */
  appliedSeq: number | undefined
  readonly #pings = new Map<number, { startedAt: number; lastSeq: number }>()
  readonly #meter = new ReceivedFrameRateMeter()
  #heardAt = 0
  #stopBeating: (() => void) | undefined

  constructor(
    private readonly peer: RTCPeerConnection,
    private readonly channel: RTCDataChannel,
    private readonly viewing: Viewing,
    private readonly fail: (message: string) => void,
  ) {}

  start() {
    const { clock } = this.viewing.means
    this.#heardAt = clock.now()
    this.#stopBeating = clock.every(beatMs, () => this.#beat())
    // The first beat does not wait two seconds; the timer is set before it because #measure takes
    // a missing one as stopped.
    this.#beat()
  }

  stop() {
    this.#stopBeating?.()
    this.#stopBeating = undefined
  }

  hear({ sentAt, appliedInputSeq: applied }: Pong) {
    const ping = this.#pings.get(sentAt)
    // Unknown, expired and repeated pongs are ignored, so they don't count as a sign of life.
    if (!ping) return
    this.#pings.delete(sentAt)
    const { clock, stopwatch } = this.viewing.means
    this.#heardAt = clock.now()
    // Confirmations never go backwards nor beyond what was sent before the ping. With 5 confirmed
    // and 9 sent by then, 5 to 9 are taken, 4 and 10 are not.
    if (applied !== undefined && applied >= (this.appliedSeq ?? 0) && applied <= ping.lastSeq)
      this.appliedSeq = applied
    this.viewing.update({ latency: Math.max(0, Math.round(stopwatch.now() - ping.startedAt)) })
  }

  #beat() {
    if (this.channel.readyState !== 'open') return
    const { clock, stopwatch } = this.viewing.means
    const now = clock.now()
    // With beats at even seconds and the last pong at 1 s, the beat at 14 s is the first to give
    // up.
    if (now - this.#heardAt > longestSilenceMs) return this.fail('电脑未响应，控制输入已暂停。')
    for (const sentAt of this.#pings.keys()) if (now - sentAt > longestPingMs) this.#pings.delete(sentAt)
    this.#pings.set(now, { startedAt: stopwatch.now(), lastSeq: this.viewing.lastSeq })
    const ping: RemoteControlRequest = { type: 'ping', sentAt: now }
    try {
      this.channel.send(JSON.stringify(ping))
    } catch {
      return this.fail('连接已断开。')
    }
    void this.#measure()
  }

  async #measure() {
    const stats = await this.peer.getStats().catch(() => undefined)
    // stop() may have been called while the statistics were gathered.
    if (!this.#stopBeating) return
    if (stats)
      this.viewing.update({ route: selectedRoute(stats), receivedFrameRate: this.#meter.sample(stats) })
    else {
      this.#meter.reset()
      this.viewing.update({ receivedFrameRate: undefined })
    }
  }
}

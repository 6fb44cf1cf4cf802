/*
 * Runs one try at a session in a fixed order: status, opening, local offer, exchange, answer. The
 * waits on the computer and the browser go through #still, so a step that finishes after end()
 * leads to nothing more. Errors thrown on the way are caught in run, later ones come from the
 * Connection, and both reach the surroundings through #fail. The session id, connection and
 * switches are filled in as the try advances, so whoever ends it early may find some of them
 * undefined.
 */
import { randomBase36 } from '#platform/randomId.ts'
import { isRecord } from '#shared/records.ts'
import { gatherLocalOffer } from '../protocol/offer.ts'
import {
  checkRemoteDesktopReply,
  type DesktopText,
  type OpenedRemoteDesktop,
  RemoteDesktopRefusal,
  readOpenedRemoteDesktop,
  readRemoteDesktopStatus,
  readRemoteSessionId,
} from '../protocol/remoteDesktop.ts'
import { Connection } from './Connection.ts'
import { Switches } from './Switches.ts'
import type { Viewing } from './Viewing.ts'

const peerDeadlineMs = 30_000
/**
 * Counted from the moment the answer is in place, not from the start of the try.
 */
const answeredDeadlineMs = 18_000

const incomplete = '电脑返回了不完整的连接信息，请更新电脑端后重试。'

interface Surroundings {
  isReconnection: boolean
  /** Settles when the computer has closed what was open before. */
  ready: Promise<void>
  /** A final failure was wanted at the computer. */
  failed: (message: DesktopText, isWorthRetrying: boolean, isFinal: boolean) => void
  connected: () => void
  /** The computer opened a session for which nobody waits any more. */
  openedTooLate: (sessionId: string) => void
}

/** One try to see the computer's screen, with all that lives and dies with it. */
export class Attempt {
  sessionId: string | undefined
  connection: Connection | undefined
  switches: Switches | undefined
  /**
   * Set once by end() and never cleared, so a new try needs a new Attempt.
   */
  #isOver = false

  constructor(
    private readonly viewing: Viewing,
    private readonly surroundings: Surroundings,
  ) {}

  /** Settles when the computer's answer stands, or the try has failed. */
  async run(wantedDisplay: string | undefined) {
    try {
      await this.#still(this.surroundings.ready)
      const displayId = await this.#still(this.#check(wantedDisplay))
      const offer = await this.#still(this.#open(displayId))
      await this.#connect(offer)
    } catch (error) {
      // A refusal keeps the difference between the app's own text and the computer's words; other
      // errors only have a message.
      const text = error instanceof RemoteDesktopRefusal ? error.text : (error as Error).message
      // A first try that fails on the way is not worth retrying, but one that replaces a lost
      // connection is.
      this.#fail(text || '远程连接失败。', this.surroundings.isReconnection)
    }
  }

  end() {
    // The flag goes first, so a failure set off by the two calls below is not reported.
    this.#isOver = true
    this.switches?.end()
    this.connection?.end()
  }

  /** Only the first failure counts. */
  #fail(message: DesktopText, isWorthRetrying: boolean, isFinal = false) {
    if (!this.#isOver) this.surroundings.failed(message, isWorthRetrying, isFinal)
  }

  /** The result, as long as this try is wanted; what comes later is dropped, since only a running try can fail. */
  async #still<Result>(work: Promise<Result>) {
    const result = await work
    // This error is never shown: run catches it, and #fail stays silent once the try is over.
    if (this.#isOver) throw new Error('no longer wanted')
    return result
  }

  async #check(wantedDisplay: string | undefined) {
    // The inner #still matters, too: without it, a status that arrives after end() would still
    // update the viewing below.
    const status = readRemoteDesktopStatus(await this.#still(this.viewing.ask('remote.desktop.status')))
    const { available, enabled, reason, displays, platform } = status
    // The computer's own reason wins over the two general texts, but is ignored when the desktop
    // is both available and enabled.
    if (reason && !(available && enabled)) throw new RemoteDesktopRefusal(reason)
    if (!available) throw new Error('此设备暂不支持远程桌面，仅支持 Windows / macOS 桌面客户端。')
    if (!enabled) throw new Error('请在这台电脑的远程桌面设置中开启访问。')
    // A wanted display that the computer no longer lists becomes undefined, and the opening
    // request then names none.
    const displayId = displays.find(({ id }) => id === wantedDisplay)?.id
    this.viewing.update({
      phase: this.surroundings.isReconnection ? 'reconnecting' : 'connecting',
      message: '正在建立安全的视频连接…',
      displays,
      displayId,
      platform,
      supportsDisplaySwitch: status.supportsDisplaySwitch,
      supportsQualitySwitch: status.supportsQualitySwitch,
      supportsFrameRateSwitch: status.supportsFrameRateSwitch,
    })
    return displayId
  }

  async #open(displayId: string | undefined) {
    const { means } = this.viewing
    const requestId = globalThis.crypto?.randomUUID?.() ?? `desktop-${means.clock.now()}-${randomBase36(10)}`
    // The handler hangs on the command itself, not on the timed wait below, so a reply that comes
    // after the timeout is still looked at and its session is not forgotten.
    const opening = means
      .command('remote.desktop.open', { requestId, ...(displayId && { displayId }) })
      .then((reply) => {
        const opened = checkRemoteDesktopReply(reply)
        const sessionId = readRemoteSessionId(opened)
        // The id is kept before the rest of the reply is read, so the session can be closed even
        // when the offer turns out to be incomplete. After end(), it is handed on instead.
        if (!this.#isOver) this.sessionId = sessionId
        else if (sessionId) this.surroundings.openedTooLate(sessionId)
        return opened
      })
    const reply = await this.#still(this.viewing.inTime(opening, '连接电脑超时，请重试。'))
    // Without a usable session id the offer counts as incomplete, too, however good the rest is.
    const offer = this.sessionId && readOpenedRemoteDesktop(reply)
    if (!offer) throw new Error(incomplete)
    const { displays, selectedDisplayId, relayNode, relayAvailable, quality, frameRate, capture } = offer
    this.viewing.update({
      displays,
      displayId: selectedDisplayId,
      relayNode,
      relayAvailable,
      quality,
      frameRate,
      capture,
    })
    return offer
  }

  async #connect({ iceServers, relayAvailable }: OpenedRemoteDesktop) {
    const { viewing, surroundings } = this
    const sessionId = this.sessionId!
    const peer = viewing.means.createPeer({ iceServers, bundlePolicy: 'max-bundle' })
    // Has to exist before createOffer: its constructor adds the transceivers and the control
    // channel that the offer must describe.
    const connection = new Connection(peer, viewing, {
      connected: surroundings.connected,
      // A failure of the connection is worth a retry unless it is final, so a plain one arrives as
      // (message, true, false) and a final one as (message, false, true).
      failed: (message, isFinal = false) => this.#fail(message, !isFinal, isFinal),
    })
    this.connection = connection
    this.switches = new Switches(sessionId, viewing, () => connection.input({ type: 'release' }))
    connection.expectWithin(peerDeadlineMs, '连接电脑超时，请重试。')

    await this.#still(peer.createOffer().then((offer) => peer.setLocalDescription(offer)))
    const offer = await this.#still(gatherLocalOffer(peer, undefined, viewing.means.clock))
    if (offer.type !== 'offer') throw new Error('未生成 WebRTC 连接请求。')
    const { answer } = await this.#still(viewing.ask('remote.desktop.exchange', { sessionId, offer }))
    if (!isAnswer(answer)) throw new Error(incomplete)
    await this.#still(peer.setRemoteDescription(answer))
    // Replaces the first deadline. If the answer is in place after 10 s, the try has until 28 s
    // instead of 30 s.
    connection.expectWithin(
      answeredDeadlineMs,
      relayAvailable ? '连接超时，请重试或检查电脑网络。' : '无法建立直连，当前节点尚未配置视频中转。',
    )
    // Track and channel may have arrived before the new deadline was set; without this look, it
    // would strike a connection that already works.
    connection.check()
  }
}

const isAnswer = (value: unknown): value is { type: 'answer'; sdp: string } =>
  isRecord(value) && value.type === 'answer' && typeof value.sdp === 'string'

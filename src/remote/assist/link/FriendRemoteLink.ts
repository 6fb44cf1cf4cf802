import { type Clock, systemClock } from '#platform/clock.ts'
import type { FriendRemoteSocket, FriendRemoteLink as RelayLink } from '#relay/adapters.ts'
import type { RelayFrame } from '#relay/socket/frames.ts'
import { finiteNumber, isRecord } from '#shared/records.ts'
import { friendLinkIsGone, isRemoteDesktopMethod } from '../../desktop/protocol/remoteDesktop.ts'
import { isAssistanceAgreed } from '../assistanceRecord.ts'
import { assistanceEnded, LinkedSession } from './LinkedSession.ts'

const longestPayload = 262_144

/** An end that has passed closes the link even if the relay is late to say so. */
const isLive = (record: { state?: unknown; expiresAt?: unknown }, now: number) =>
  isAssistanceAgreed(record) && Number(record.expiresAt) > now

/**
 * The phone's way to friends' computers. The two accounts have no key in common, so each session makes one of its own.
 * The relay carries the frames and can't read them.
 */
export class FriendRemoteLink implements RelayLink {
  readonly #sessions = new Map<string, LinkedSession>()
  /** These never come back: a new connection needs a new invitation. */
  readonly #ended = new Set<string>()

  constructor(
    private readonly socket: FriendRemoteSocket,
    private readonly clock: Clock = systemClock,
  ) {}

  isCurrent = (sessionId: string) => this.#sessions.get(sessionId)?.isCurrent === true

  /** Tells the relay this phone's key, unless it knows one for that session. */
  async bind(sessionId: string) {
    if (this.#ended.has(sessionId)) throw new Error('本次协助已结束，请重新发起邀请。')
    if (this.#sessions.has(sessionId)) return
    const session = new LinkedSession(sessionId, {
      clock: this.clock,
      send: (frame) => this.socket.send(frame),
      end: () => this.close(sessionId),
    })
    this.#sessions.set(sessionId, session)
    try {
      const publicKey = await session.publicKey()
      if (session.isCurrent) this.socket.send({ t: 'friend-remote-bind', sessionId, publicKey })
    } catch (error) {
      this.close(sessionId)
      throw error
    }
  }

  /** Asks the friend's computer; whatever goes wrong on the way has the form of an answer. */
  command = async (sessionId: string, method: string, params: object = {}): Promise<unknown> => {
    if (!isRemoteDesktopMethod(method)) return assistanceEnded('不支持的协助操作')
    try {
      await this.bind(sessionId)
    } catch {
      return assistanceEnded(friendLinkIsGone)
    }
    const session = this.#sessions.get(sessionId)
    return session ? session.command(method, params) : assistanceEnded('远程协助已结束')
  }

  /** Takes a frame of the relay; false when it isn't about assistance. */
  async handle(frame: RelayFrame) {
    if (!frame.t.startsWith('friend-remote-')) return false
    const { payload, t } = frame
    const sessionId = String(frame.sessionId)
    if (t === 'friend-remote-state') this.#heedState(frame.session)
    else if (t === 'friend-remote-end' || t === 'friend-remote-error') this.close(sessionId)
    else if (!this.isCurrent(sessionId)) return true
    else if (t === 'friend-remote-peer') await this.#meetPeer(sessionId, frame)
    else if (
      t === 'friend-remote-from-host' &&
      typeof payload === 'string' &&
      payload.length <= longestPayload
    )
      await this.#sessions.get(sessionId)?.receive(payload)
    return true
  }

  #heedState(record: unknown) {
    if (!isRecord(record) || typeof record.id !== 'string' || record.state === 'pending') return
    const session = this.#sessions.get(record.id)
    const revision = finiteNumber(record.updatedAt) ?? 0
    if (!isLive(record, this.clock.now())) return this.close(record.id)
    if (!session || revision < session.revision) return
    session.revision = revision
    session.refreshExpiry(Number(record.expiresAt))
  }

  async #meetPeer(sessionId: string, { publicKey, role, session: record }: RelayFrame) {
    if (role !== 'controller' || !isRecord(record) || record.id !== sessionId) return
    if (!isLive(record, this.clock.now())) return
    const revision = finiteNumber(record.updatedAt) ?? 0
    await this.#sessions.get(sessionId)?.meet(String(publicKey), revision, Number(record.expiresAt))
  }

  /** Ends that session, or every one that is linked. */
  close(sessionId?: string) {
    if (sessionId === undefined) {
      for (const id of [...this.#sessions.keys()]) this.close(id)
      return
    }
    const session = this.#sessions.get(sessionId)
    this.#ended.add(sessionId)
    this.#sessions.delete(sessionId)
    session?.close()
    if (session) this.socket.onEnd(sessionId)
  }
}

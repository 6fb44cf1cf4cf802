/*
 * Keeps track of which screens watch which computer and subscribes to the notices of these
 * computers. `watchHost` adds the handlers, asks for a subscription and starts one timer shared by
 * the watched hosts; `fanOut` later brings the notices to the handlers. Failed requests are not
 * reported: the renewal timer or the next list of computers tries again. The timer runs as long as
 * somebody watches.
 */
import type { Clock } from '#platform/clock.ts'
import type { CallAnnounce, CallRead } from '#shared/calls/callNotices.ts'
import { defaultNoticeTtlMs } from '#shared/hosts/methods.ts'
import type { RunCut } from '#shared/hosts/runCut.ts'
import { quietly } from '#shared/Listeners.ts'
import { isRecord } from '#shared/records.ts'
import type { ControllerLink } from '../link.ts'

const subscribeTimeoutMs = 15_000
/**
 * Bounds of the renewal period: a tiny grant must not cause a flood of requests, and a huge one
 * must not put off the renewal for too long.
 */
const noticeRenewMinMs = 2000
const noticeRenewMaxMs = 600_000

/** An agent on a computer waits for the user. */
export type AttentionItem = Record<string, unknown> & { host?: string }

export type RunNotice = Record<string, unknown> & { device: string; historyReset?: RunCut }

export type SessionNotice = Record<string, unknown> & { historyReset?: RunCut }

/** What a screen wants to hear of one computer. */
export interface HostWatchHandlers {
  run?(notice: RunNotice): void
  sessions?(notice: SessionNotice): void
  config?(config: Record<string, unknown>): void
  queue?(event: unknown): void
  bgTasks?(): void
  workspace?(change: Record<string, unknown>): void
  attention?(item: AttentionItem): void
  call?(announce: CallAnnounce): void
  callRead?(read: CallRead): void
  ws?(frame: unknown): void
  tcp?(frame: unknown): void
}

type NoticeLink = Pick<
  ControllerLink,
  'conn' | 'key' | 'hosts' | 'command' | 'isCloudTarget' | 'isSelfDevice'
>

/** Who watches which computer, and the subscriptions that make these computers send their notices. */
export class HostNotices {
  readonly #hostWatchers = new Map<string, Set<HostWatchHandlers>>()
  /**
   * Spares subscribed computers a new request when a list of hosts arrives; renewals ask
   * regardless of it.
   */
  readonly #noticeSubscribed = new Set<string>()
  /**
   * Requests under way, so that a host is not asked twice at the same time.
   */
  readonly #noticeSubscribing = new Set<string>()
  /** The shortest lifetime that any computer has granted. */
  #noticeTtlMs = defaultNoticeTtlMs
  #stopRenewal: (() => void) | undefined

  constructor(
    private readonly link: NoticeLink,
    private readonly clock: Clock,
  ) {}

  watchHost(host: string, handlers: HostWatchHandlers) {
    // Handlers are told apart by object: the same object added twice is called once and gone after
    // one removal.
    const watchers = this.#hostWatchers.get(host) ?? new Set()
    this.#hostWatchers.set(host, watchers.add(handlers))
    void this.subscribeNotices(host)
    this.startNoticeRenewal()
    return () => {
      watchers.delete(handlers)
      // The second test guards against calling the answer twice: if the last watcher left and
      // another came since, the map holds a new set, which an old call must not remove.
      if (watchers.size || this.#hostWatchers.get(host) !== watchers) return
      this.#hostWatchers.delete(host)
      this.#noticeSubscribed.delete(host)
      if (!this.#hostWatchers.size) this.stopNoticeRenewal()
    }
  }

  /** Calls every watcher of the computer; each may stop watching meanwhile. */
  fanOut(host: string, call: (handlers: HostWatchHandlers) => void) {
    // Goes through a copy, since handlers may leave during the call. `quietly` keeps the error of
    // one from stopping the rest.
    for (const handlers of [...(this.#hostWatchers.get(host) ?? [])]) quietly(() => call(handlers))
  }

  async subscribeNotices(host: string) {
    const { link } = this
    if (link.isCloudTarget(host) || host.startsWith('cloud-') || link.isSelfDevice(host)) return
    // Gives up without an error while the link is not ready; a later renewal or host list comes
    // back to it.
    if (!link.key || !link.conn || this.#isOffline(host) || this.#noticeSubscribing.has(host)) return
    this.#noticeSubscribing.add(host)
    try {
      const reply = await link.command('notices.subscribe', {}, subscribeTimeoutMs, host)
      this.#noticeSubscribed.add(host)
      const granted = isRecord(reply) ? reply.ttlMs : undefined
      // A missing, zero or negative grant counts as the default lifetime.
      const ttlMs = typeof granted === 'number' && granted > 0 ? granted : defaultNoticeTtlMs
      // One timer serves all hosts, so the shortest grant sets its pace; it must be restarted to
      // take effect. A longer grant later does not slow it down again.
      if (ttlMs < this.#noticeTtlMs) {
        this.#noticeTtlMs = ttlMs
        this.startNoticeRenewal(true)
      }
    } catch {
      // The next renewal tries again.
    } finally {
      this.#noticeSubscribing.delete(host)
    }
  }

  startNoticeRenewal(force = false) {
    if (this.#stopRenewal && !force) return
    this.stopNoticeRenewal()
    if (!this.#hostWatchers.size) return
    // Renews at half the lifetime, so that one failed attempt need not let it lapse: 60,000 gives
    // 30,000.
    const period = Math.max(noticeRenewMinMs, Math.min(noticeRenewMaxMs, Math.floor(this.#noticeTtlMs / 2)))
    this.#stopRenewal = this.clock.every(period, () => {
      for (const host of this.#hostWatchers.keys()) void this.subscribeNotices(host)
    })
  }

  stopNoticeRenewal() {
    this.#stopRenewal?.()
    this.#stopRenewal = undefined
  }

  /** No computer knows of a subscription any more once the socket is another one. */
  forgetSubscriptions() {
    this.#noticeSubscribed.clear()
  }

  /** Follows a new list of computers: those that came online are subscribed to. */
  reconcileNoticeSubscriptions() {
    for (const host of this.#hostWatchers.keys()) {
      if (this.#isOffline(host)) {
        this.#noticeSubscribed.delete(host)
        // Also forgets a request still under way, which would otherwise block a new one when the
        // computer wakes.
        this.#noticeSubscribing.delete(host)
      } else if (!this.#noticeSubscribed.has(host)) void this.subscribeNotices(host)
    }
  }

  /**
   * A computer missing from the list does not count as offline, so it can be asked before any list
   * has come.
   */
  #isOffline = (host: string) => this.link.hosts.some((row) => row.device === host && !row.online)
}

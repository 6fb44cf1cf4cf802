import { type Clock, systemClock } from '#platform/clock.ts'
import { isRecord } from '#shared/records.ts'
import { HostReplyError } from '../errors.ts'
import type { HostMessage, OutgoingFrame } from './frames.ts'

/** A host command, run, subscription or stream that waits for its end. */
interface PendingCommand {
  /** Only this host may answer. */
  host: string
  resolve(value: unknown): void
  reject(error: unknown): void
  onEvent?: (event: unknown) => void
  /** The frame while it waits for the socket to open. */
  queued?: OutgoingFrame
}

export interface TimeLimit {
  ms: number
  /** What the command fails with; asked when the time is up. */
  error: () => Error
  /** Each event of the host, and each return of the app, gives the full time again. */
  renewed?: boolean
}

interface Entry extends PendingCommand {
  /** When it was asked for. */
  since: number
  limit?: TimeLimit
  disarm?: () => void
  /** The host waits for the user's word, so no time runs. */
  held?: boolean
}

const askingEvents: readonly unknown[] = ['question-ask', 'permission-ask', 'control_request']

/** Everything that was sent to a host and hasn't ended, by command id. */
export class PendingCommands {
  readonly #entries = new Map<string, Entry>()

  constructor(
    private readonly evictQueued: (frame: OutgoingFrame) => void = () => {},
    private readonly clock: Clock = systemClock,
  ) {}

  /** A limit that isn't finite is none. */
  add(id: string, command: PendingCommand, limit?: TimeLimit) {
    const entry: Entry = {
      ...command,
      since: this.clock.now(),
      ...(limit && Number.isFinite(limit.ms) && { limit }),
    }
    this.#entries.set(id, entry)
    this.#arm(id, entry)
  }

  has = (id: string) => this.#entries.has(id)

  /** Remembers the frame of a command that has to wait for the socket. */
  queued(id: string, frame: OutgoingFrame | undefined) {
    const entry = this.#entries.get(id)
    if (entry && frame) entry.queued = frame
  }

  /** Forgets the command and then runs the action, which settles it; a second settlement only runs its action. */
  settle(id: string, action: () => void) {
    const entry = this.#entries.get(id)
    entry?.disarm?.()
    if (entry?.queued) this.evictQueued(entry.queued)
    this.#entries.delete(id)
    action()
  }

  fail(affected: (host: string) => boolean, error: () => Error) {
    for (const [id, entry] of [...this.#entries]) {
      if (affected(entry.host)) this.settle(id, () => entry.reject(error()))
    }
  }

  /** Gives every stream its full time again, after the app was suspended. */
  rearm() {
    for (const [id, entry] of this.#entries) if (entry.limit?.renewed) this.#arm(id, entry)
  }

  /** A phone that sleeps stops the timers too: what should have left long ago fails before the socket takes it. */
  failOverdue() {
    const now = this.clock.now()
    for (const [id, { limit, queued, reject, since }] of [...this.#entries])
      if (queued && limit && now - since > limit.ms) this.settle(id, () => reject(limit.error()))
  }

  /** Applies what a host sent under the id of a command. */
  reply(host: string, message: HostMessage) {
    const id = String(message.id)
    const entry = this.#entries.get(id)
    if (entry?.host !== host) return
    if ('event' in message) this.#event(id, entry, message.event)
    else if ('done' in message) this.settle(id, () => entry.resolve(undefined))
    else if (message.ok === true) this.settle(id, () => entry.resolve(message.result))
    else this.settle(id, () => entry.reject(new HostReplyError(String(message.error ?? ''))))
  }

  #event(id: string, entry: Entry, event: unknown) {
    entry.held = isRecord(event) && askingEvents.includes(event.type)
    if (entry.held) entry.disarm?.()
    else if (entry.limit?.renewed) this.#arm(id, entry)
    entry.onEvent?.(event)
  }

  #arm(id: string, entry: Entry) {
    const { limit } = entry
    if (!limit || entry.held) return
    entry.disarm?.()
    entry.disarm = this.clock.after(limit.ms, () => this.settle(id, () => entry.reject(limit.error())))
  }
}

import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import type { Windows } from '#platform/windows.ts'
import { isSameRelay } from '#relay/http/relayService.ts'
import { isPrivateAiChat } from '#shared/im/conversationIds.ts'
import { quietly } from '#shared/Listeners.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { Courier, Delivery, SendAck } from './Courier.ts'
import type { KeptQueue, QueueEdit } from './KeptQueue.ts'
import { hasWaitedToo, isOutdated } from './outdated.ts'
import {
  isHeldBack,
  isWaitingForFiles,
  type QueuedArgs,
  type SendQueueEntry,
  takeTurns,
} from './queuedMessages.ts'
import type { SendingTime } from './SendingTime.ts'

/*
 * Who goes on with a message, by its fields:
 *
 * |             | the message …                 | what comes next                                         |
 * |-------------|-------------------------------|---------------------------------------------------------|
 * | `held`      | lacks files at the relay      | `Uploads` brings them; words behind it may wait as well |
 * | `error`     | was given up                  | the user sends it again, or deletes it                  |
 * | `window`    | was written in another window | that one sends it, or this one after its end            |
 * | `relayBase` | is for another relay          | it stays until the app uses that again                  |
 * | `deletedAt` | may have arrived all the same | it is out of sight, and withdrawn if it turns up        |
 * | none of it  | can leave                     | `#due` has it in its order                              |
 *
 * Without an answer it is given up after half a minute in which somebody saw the app (`SendingTime.ts`); words that are
 * hours old are, too, unless the relay turns out to have them (`outdated.ts`).
 */

const sendQueueBackoffMs = [2000, 4000, 8000, 15_000, 30_000]
/** After so long this window may have slept, and missed what another one has deleted. */
const knownForMs = 1000
/** A phone whose database didn't open may open it later. */
const openAgainMs = 10_000

interface SendQueueParts {
  kept: KeptQueue
  courier: Pick<Courier, 'deliver' | 'socketReturned'>
  clock: Clock
  time: SendingTime
  windows: Windows
  /** The relay that the app uses now, as soon as that is known. */
  relayBase(): string | undefined
  /** The relay of the sign-in, also while none can be reached. */
  signedInBase(): string | undefined
  isCurrent(): boolean
  /** The id that a chat has by now. */
  currentId(conv: string): string
  /** What a message says by the time it leaves, or why it mustn't; nothing while that can't be told. */
  finish(entry: SendQueueEntry): Promise<QueuedArgs | string | undefined>
  /** Reads a conversation anew, so that what the relay has already leaves the queue; false when that can't be done now. */
  readAgain(conv: string): Promise<boolean>
  onSettled(entry: SendQueueEntry, ack: SendAck): void
  onFailed(entry: SendQueueEntry, error: string): void
  /** Another window has sent or deleted it. */
  onGone(entry: SendQueueEntry): void
}

const edited =
  (id: string, change: (entry: SendQueueEntry) => SendQueueEntry): QueueEdit =>
  (entries) =>
    entries.map((entry) => (entry.clientId === id ? change(entry) : entry))

/** Some have failed for a reason of their own, and others with them. */
const failed =
  (ids: readonly string[], error: string, others: readonly string[]): QueueEdit =>
  (entries) =>
    entries.map((entry) => {
      if (ids.includes(entry.clientId)) return { ...entry, error }
      return others.includes(entry.clientId) ? { ...entry, error: tr('发送失败') } : entry
    })

const without =
  (ids: ReadonlySet<string>): QueueEdit =>
  (entries) =>
    entries.filter(({ clientId }) => !ids.has(clientId))

/**
 * The messages that the relay hasn't got. Each lies on the phone before anything else happens to it. All windows of the
 * app see the same ones; each sends those that were written in it, in their order and one at a time.
 */
export class SendQueue extends Store<{ entries: readonly SendQueueEntry[] }> {
  /** Settles when what is on the phone was read; false when that is impossible. */
  readonly ready: Promise<boolean>
  readonly #awaitedWindows = new Set<string>()
  #isSending = false
  #isAskedAgain = false
  #pauses = 0
  #readAt = Number.NEGATIVE_INFINITY
  /** Whether those of earlier runs are among the entries. */
  #isWhole = false
  #cancelReading = () => {}
  #cancelPause: (() => void) | undefined
  #dropAttempt: ((id: string) => void) | undefined
  /** No longer wanted, though the phone still has them for a moment. */
  readonly #dropped = new Set<string>()
  /** Those whose end gives the others no new time. */
  readonly #givenUp = new Set<string>()
  /** The user has deleted them when they might have been at the relay. */
  #deleted: ReadonlySet<string> = new Set()

  constructor(private readonly parts: SendQueueParts) {
    super({ entries: [] })
    this.ready = this.refresh()
    parts.windows.onAnnounced(this.refresh)
  }

  items = () => this.snapshot().entries

  find = (id: string) => this.items().find(({ clientId }) => clientId === id)

  /** Whether this window takes care of it. */
  isOwn = ({ window }: SendQueueEntry) => window === this.parts.windows.own

  /** Whether it is for another relay than that of now. */
  isElsewhere = ({ relayBase }: SendQueueEntry) => {
    const current = this.parts.relayBase()
    return relayBase !== undefined && current !== undefined && !isSameRelay(relayBase, current)
  }

  /** Takes messages in, all or none; false when the phone can't keep them. */
  enqueue = async (...messages: SendQueueEntry[]): Promise<boolean> => {
    const { clock, signedInBase, windows } = this.parts
    const base = signedInBase()
    if (!base) return false
    const more = { relayBase: base, pendingSince: clock.now(), window: windows.own }
    const isDone = await this.#change((entries) => [
      ...entries,
      ...messages
        .filter((message) => !entries.some(({ clientId }) => clientId === message.clientId))
        .map((message) => ({ ...message, ...more })),
    ])
    if (isDone) this.#sendNow()
    return isDone
  }

  /**
   * Sends a message that was given up. One that no relay is known for goes to that of now. This window takes it over
   * from another, which may sleep, unless only that one has its files.
   */
  retry = async (id: string, hasFiles = true): Promise<boolean> => {
    const { clock, relayBase, windows } = this.parts
    const entry = this.find(id)
    const base = relayBase()
    if (!base || !entry?.error || this.isElsewhere(entry)) return false
    const renewed = {
      relayBase: base,
      pendingSince: clock.now(),
      ...(hasFiles && { window: windows.own }),
    }
    const isDone = await this.#change(edited(id, ({ error: _, ...rest }) => ({ ...rest, ...renewed })))
    if (isDone) this.#sendNow()
    return isDone
  }

  /** Changes a message that waits for its files. Once they are there, the time of what it kept back begins. */
  async edit(id: string, change: (entry: SendQueueEntry) => SendQueueEntry) {
    const pendingSince = this.parts.clock.now()
    // Hours after they were written, the words to a photo are as old as any others.
    const isTimely = (entry: SendQueueEntry) => !isOutdated(entry, pendingSince)
    await this.#note((entries) => {
      const next = edited(id, change)(entries)
      const place = next.findIndex(({ clientId }) => clientId === id)
      const file = next[place]
      if (!file || file.held || file.error !== undefined) return next
      const isFreed = (entry: SendQueueEntry, at: number) =>
        at >= place && entry.error === undefined && isTimely(entry) && this.#areTogether(entry, file)
      return next.map((entry, at) => (isFreed(entry, at) ? { ...entry, pendingSince } : entry))
    })
    this.flush()
  }

  async fail(id: string, error: string) {
    await this.#note(failed([id], error, this.#ordersBehind([id])))
    this.flush()
  }

  /** The same for want of an answer: what has waited for it as long has had its time, too, and stays with it. */
  async giveUp(id: string, error: string) {
    await this.#giveUp(id, error, this.#lateBehind(id))
    this.flush()
  }

  async #giveUp(id: string, error: string, late: readonly string[]) {
    const others = [...late, ...this.#ordersBehind([id, ...late])]
    for (const one of [id, ...others]) this.#givenUp.add(one)
    await this.#note(failed([id], error, others))
    for (const one of [id, ...others]) this.#givenUp.delete(one)
  }

  /** The relay answers, but takes no files now: those behind this one stay with it, and words go on. */
  async giveUpFiles(id: string, error: string) {
    const files = [id, ...this.#lateBehind(id).filter((one) => isWaitingForFiles(this.find(one)!))]
    await this.#note(failed(files, error, this.#ordersBehind(files)))
    this.flush()
  }

  /** An assistant acts on each message at once, and so gets none without those that were written before it. */
  #ordersBehind(lost: readonly string[]): readonly string[] {
    const place = this.items().findIndex(({ clientId }) => lost.includes(clientId))
    const first = this.items()[place]
    if (!first || !isPrivateAiChat(first.convKey)) return []
    return this.items()
      .slice(place + 1)
      .filter((one) => one.error === undefined && this.#areTogether(one, first))
      .map(({ clientId }) => clientId)
  }

  /** Sent by one window to one conversation. */
  #areTogether({ convKey, window }: SendQueueEntry, other: SendQueueEntry) {
    const { currentId } = this.parts
    return window === other.window && currentId(convKey) === currentId(other.convKey)
  }

  /** What waits in the conversation of a file, and has no time left. */
  #lateBehind(id: string): readonly string[] {
    const { time } = this.parts
    const file = this.find(id)
    if (!file || !isWaitingForFiles(file)) return []
    const isLate = (entry: SendQueueEntry) =>
      entry.error === undefined &&
      this.#areTogether(entry, file) &&
      (!isWaitingForFiles(entry) || takeTurns(entry, file)) &&
      time.left(entry.pendingSince) <= 0
    return this.items()
      .filter(isLate)
      .map(({ clientId }) => clientId)
  }

  /** The relay has them, or nobody wants them sent any more; the phone may still be taking them in. */
  async remove(...ids: readonly string[]) {
    if (!ids.length) return
    for (const id of ids) this.#dropAttempt?.(id)
    await this.#drop(new Set(ids))
    this.flush()
  }

  /** The user wants it neither sent nor in the chat; whether it has got there nobody knows yet. */
  async discard(id: string) {
    this.#dropAttempt?.(id)
    const deletedAt = this.parts.clock.now()
    await this.#drop(new Set([id]), (entries) =>
      entries.flatMap((entry) => {
        if (entry.clientId !== id) return entry
        const { localBody: _, ...rest } = entry
        return entry.held ? [] : { ...rest, args: { id }, deletedAt }
      }),
    )
    this.flush()
  }

  wasDeleted = (id: string) => this.#deleted.has(id)

  /** Sends what can be sent. `wsRecovered` tells that the link has just come back. */
  flush = ({ wsRecovered = false } = {}) => {
    if (wsRecovered) this.parts.courier.socketReturned()
    this.#isAskedAgain = true
    if (!this.#isSending) void this.#send()
  }

  /** Somebody sees the app again. */
  returned() {
    this.parts.time.begin()
    this.#sendNow()
  }

  /** However long others have waited, what the user has just asked for gets several tries in its time. */
  #sendNow() {
    this.#pauses = 0
    this.flush()
  }

  /** Sees what other windows have done, takes over from those that are closed, and sends what can be sent. */
  refresh = async (): Promise<boolean> => {
    const { clock, isCurrent, kept } = this.parts
    this.#cancelReading()
    try {
      const stored = await kept.read()
      if (!isCurrent()) return false
      this.#adopt(stored)
      if (!this.#isWhole) this.#cancelReading = clock.after(openAgainMs, this.refresh)
      this.flush()
      return true
    } catch {
      return false
    }
  }

  #awaitEnd(window: string) {
    if (this.#awaitedWindows.has(window)) return
    this.#awaitedWindows.add(window)
    const isLeft = (entry: SendQueueEntry) => (entry.window ?? '') === window
    void this.parts.windows.whenClosed(window).then(async () => {
      this.#awaitedWindows.delete(window)
      const own = { window: this.parts.windows.own }
      const isDone = await this.#change((entries) =>
        entries.map((entry) => (isLeft(entry) ? { ...entry, ...own } : entry)),
      )
      if (isDone) await this.refresh()
    })
  }

  /** On the phone first, then here; nothing happens when the phone refuses. */
  async #change(edit: QueueEdit): Promise<boolean> {
    const { isCurrent, kept, windows } = this.parts
    const stored = isCurrent() && (await kept.change(edit).catch(() => undefined))
    if (!stored) return false
    this.#adopt(stored)
    windows.announce()
    return true
  }

  /** What has happened already counts, even if the phone can't store it now. */
  async #note(edit: QueueEdit) {
    const { isCurrent, kept, windows } = this.parts
    if (!isCurrent()) return
    this.#adopt(await kept.note(edit).catch(() => edit(this.items())))
    windows.announce()
  }

  /** Here at once, so that no other try begins, and then on the phone. */
  async #drop(ids: ReadonlySet<string>, edit = without(ids)) {
    for (const id of ids) this.#dropped.add(id)
    this.#set(without(ids)(this.items()))
    await this.#note(edit)
    for (const id of ids) this.#dropped.delete(id)
  }

  /** Takes over what the phone has. */
  #adopt(stored: readonly SendQueueEntry[]) {
    const { clock, kept, onGone, time } = this.parts
    this.#readAt = clock.now()
    // Those of earlier runs have all their time, however late the database opens.
    if (!this.#isWhole && kept.isWhole) time.begin()
    this.#isWhole = kept.isWhole
    const before = this.items()
    const deleted = stored.filter(({ deletedAt }) => deletedAt !== undefined)
    this.#deleted = new Set(deleted.map(({ clientId }) => clientId))
    const entries = without(new Set([...this.#dropped, ...this.#deleted]))(stored).map((entry) => {
      const known = this.find(entry.clientId)
      return known && sameJson(known, entry) ? known : entry
    })
    const isSame = entries.length === before.length && entries.every((entry, at) => entry === before[at])
    if (!isSame) this.#set(entries)
    const ids = new Set(entries.map(({ clientId }) => clientId))
    for (const entry of before.filter(({ clientId }) => !ids.has(clientId))) {
      this.#dropAttempt?.(entry.clientId)
      onGone(entry)
    }
    for (const entry of entries) {
      if (this.isOwn(entry)) continue
      this.#awaitEnd(entry.window ?? '')
      if (entry.error === undefined && !before.includes(entry)) this.#awaitSending(entry)
    }
  }

  /** Another window may sleep and never say that the time of its message is over. Only uploads take longer than that. */
  #awaitSending(entry: SendQueueEntry, since = entry.pendingSince) {
    const { clock, time, windows } = this.parts
    const isUnsent = () => this.parts.isCurrent() && this.items().includes(entry)
    const { window = '' } = entry
    time.whenOver(since, async () => {
      if (!isUnsent()) return
      const isUploading = this.items().some((one) => isWaitingForFiles(one) && one.window === entry.window)
      if (isUploading && (await windows.isAwake(window))) this.#awaitSending(entry, clock.now())
      else if (isUnsent()) await this.giveUp(entry.clientId, tr('发送失败'))
    })
  }

  #set(entries: readonly SendQueueEntry[]) {
    const waiting = new Set(entries.filter(isWaitingForFiles).map(({ clientId }) => clientId))
    const isFreed = this.items().some(
      (entry) =>
        isWaitingForFiles(entry) && !waiting.has(entry.clientId) && !this.#givenUp.has(entry.clientId),
    )
    // The time of those that it kept back begins only now.
    if (isFreed) this.parts.time.begin()
    this.change({ entries })
  }

  async #send() {
    this.#isSending = true
    while (this.#isAskedAgain) {
      this.#isAskedAgain = false
      this.#cancelPause?.()
      this.#cancelPause = undefined
      if (this.parts.clock.now() - this.#readAt > knownForMs) await this.#lookAgain()
      await this.#sendAll()
    }
    this.#isSending = false
  }

  async #lookAgain() {
    const { isCurrent, kept } = this.parts
    const stored = this.#due().length && (await kept.read().catch(() => undefined))
    if (stored && isCurrent()) this.#adopt(stored)
  }

  async #sendAll() {
    const { currentId } = this.parts
    /** The messages that have to wait, by their conversations. They hold up no other. */
    const resting = new Map<string, SendQueueEntry>()
    const next = () => this.#due().find(({ convKey }) => !resting.has(currentId(convKey)))
    for (let entry = next(); entry; entry = next()) {
      const { clientId, convKey } = entry
      const delivery = await this.#attempt(entry)
      if (!this.parts.isCurrent()) return
      // It was deleted meanwhile, or found at the relay.
      if (!this.find(clientId)) continue
      if (delivery.kind === 'stay') {
        resting.set(currentId(convKey), entry)
      } else if (delivery.kind === 'settled') {
        this.#pauses = 0
        await this.#drop(new Set([clientId]))
        quietly(() => this.parts.onSettled(entry!, delivery.ack))
      } else {
        await this.#giveUp(clientId, delivery.error, this.#waitedWith(entry))
        quietly(() => this.parts.onFailed(entry!, delivery.error))
      }
    }
    if (resting.size > 0) this.#pause([...resting.values()])
  }

  /**
   * What can be sent now, in its order. A text may wait for the files that were sent before it in its conversation, if
   * they are on their way from here; a file waits for nothing.
   */
  #due(): readonly SendQueueEntry[] {
    if (!this.parts.isCurrent()) return []
    const isUnderWay = (entry: SendQueueEntry) =>
      isWaitingForFiles(entry) && this.isOwn(entry) && !this.isElsewhere(entry)
    const files: SendQueueEntry[] = []
    return this.items().filter((entry) => {
      if (isUnderWay(entry)) files.push(entry)
      if (!this.#isSendable(entry)) return false
      if (entry.args.type === 'file') return true
      return !isHeldBack(
        entry,
        files.filter((file) => this.#areTogether(file, entry)),
      )
    })
  }

  #isSendable = (entry: SendQueueEntry) =>
    this.isOwn(entry) && entry.error === undefined && !entry.held && !this.isElsewhere(entry)

  /** What stays here with outdated words. */
  #waitedWith(entry: SendQueueEntry): readonly string[] {
    const now = this.parts.clock.now()
    if (!isOutdated(entry, now)) return []
    return this.items()
      .filter((one) => this.#isSendable(one) && this.#areTogether(one, entry) && hasWaitedToo(one, now))
      .map(({ clientId }) => clientId)
  }

  async #attempt(entry: SendQueueEntry): Promise<Delivery> {
    const { clock, courier, finish, readAgain, relayBase, time } = this.parts
    const givenUp: Delivery = { kind: 'failed', error: tr('发送失败') }
    if (time.left(entry.pendingSince) <= 0) return givenUp
    if (relayBase() === undefined) return { kind: 'stay' }
    const ending = new AbortController()
    let disarm = () => {}
    const ended = new Promise<Delivery>((resolve) => {
      disarm = time.whenOver(entry.pendingSince, () => resolve(givenUp))
      this.#dropAttempt = (id) => id === entry.clientId && resolve({ kind: 'stay' })
    })
    // The phone may sleep for hours in the middle of a try.
    const isWanted = () => !ending.signal.aborted && !isOutdated(entry, clock.now())
    const send = async (): Promise<Delivery> => {
      // Its last try may have arrived without an answer.
      if (isOutdated(entry, clock.now())) return (await readAgain(entry.convKey)) ? givenUp : { kind: 'stay' }
      const args = await finish(entry)
      if (typeof args === 'string') return { kind: 'failed', error: args }
      return args && isWanted() ? courier.deliver(args, ending.signal, isWanted) : { kind: 'stay' }
    }
    return Promise.race([send(), ended]).finally(() => {
      disarm()
      ending.abort()
    })
  }

  /** What waits behind these may have no time left, and ends with them. */
  #pause(resting: readonly SendQueueEntry[]) {
    const { time } = this.parts
    const lefts = resting.map(({ pendingSince }) => time.left(pendingSince))
    const step = sendQueueBackoffMs[Math.min(this.#pauses++, sendQueueBackoffMs.length - 1)]!
    this.#cancelPause = time.after(Math.max(0, Math.min(step, ...lefts)), () => this.flush())
  }
}

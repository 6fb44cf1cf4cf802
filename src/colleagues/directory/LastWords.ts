/*
 * Gathers a short preview and a time for each colleague's conversation from two sources: `told`
 * from the computers, `kept` from the mirror on the phone. `follow` reads the mirror at once and
 * again after writes to it, has missing conversations fetched, and calls `ask` when a run ends. A
 * fetched conversation reaches the view by way of the mirror: its write sets off the next read.
 * Two counters make late results of an older round drop out.
 */
import { answerPreview, lastMessagePreview } from '#agent/mirror/lastMessagePreview.ts'
import { mirrorScope, onMirrorWrite, SessionMirror } from '#agent/mirror/SessionMirror.ts'
import { sessionsDeltaGate } from '#agent/mirror/sessionsDeltaGate.ts'
import { makeSessionTailFetcher, prefetchSessionTails } from '#agent/mirror/sessionTails.ts'
import type { AiColleague } from '#people/roster/colleague.ts'
import { hostSessionKey } from '#people/roster/hostPresence.ts'
import type { Clock } from '#platform/clock.ts'
import { computerOf } from '#relay/hosts/computerOf.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { RunNotice } from '#relay/socket/HostNotices.ts'
import { hostScopeKey } from '#shared/hosts/hostScope.ts'
import { finiteNumber, isRecord, textOf } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'

/**
 * A computer with 130 conversations is asked about the first 100; the other 30 keep what they had.
 */
const mostAsked = 100
const answerMs = 15_000
const restMs = 1200
const tailsAhead = 6

interface LastWordsView {
  /** What computers told, with the time at which they did. */
  told: ReadonlyMap<string, { text: string; at: number }>
  /** From the phone's copies of the conversations. */
  kept: ReadonlyMap<string, { text: string; at: number }>
}

type Rows = readonly AiColleague[]

/**
 * Colleagues without a conversation are left out here, so the code below can rely on a
 * `sessionId`.
 */
const byHost = (rows: Rows) => {
  const hosts = new Map<string, AiColleague[]>()
  for (const row of rows) {
    if (!row.sessionId) continue
    const others = hosts.get(row.hostId)
    if (others) others.push(row)
    else hosts.set(row.hostId, [row])
  }
  return hosts
}

/** The last thing that each colleague said, and when somebody last talked to them. All by `hostSessionKey`. */
export class LastWords extends Store<LastWordsView> {
  #asking = 0
  #reading = 0
  /**
   * Keys for which a fetch was once begun, for the life of this object.
   */
  readonly #fetched = new Set<string>()

  constructor(
    private readonly ctl: MultiNodeController,
    private readonly clock: Clock,
  ) {
    super({ told: new Map(), kept: new Map() })
  }

  keyOf = ({ hostId, sessionId }: AiColleague) => hostSessionKey(this.ctl, hostId, sessionId)

  /** Asks the computers that are there. */
  async ask(rows: Rows, online: readonly string[]) {
    // A newer call makes this one stale, for all its computers.
    const turn = ++this.#asking
    const asked = [...byHost(rows)].filter(
      ([host]) => online.includes(host) && hostScopeKey(this.ctl, host, 'code') !== undefined,
    )
    await Promise.all(
      asked.map(async ([host, all]) => {
        const own = all.slice(0, mostAsked)
        const params = { ids: own.map(({ sessionId }) => sessionId) }
        // A failure or timeout becomes `undefined` and ends only this computer's part; a rejection
        // would end the whole `Promise.all`.
        const reply = await computerOf(this.ctl, host, 'code')
          .command('sessions.lastTexts', params, answerMs)
          .catch(() => undefined)
        if (turn !== this.#asking || !isRecord(reply)) return
        // Copied after the reply and stored without an await in between, so computers that answer
        // at different moments add to each other's entries. An empty answer leaves the earlier
        // text in place.
        const told = new Map(this.snapshot().told)
        for (const row of own) {
          const text = answerPreview(textOf(reply[row.sessionId]))
          if (text) told.set(this.keyOf(row), { text, at: this.clock.now() })
        }
        this.change({ told })
      }),
    )
  }

  /**
   * Reads the phone's copies, and again after they change; the answer ends that. Computers that are there are asked for
   * those that are missing, and again when a colleague has finished something.
   */
  follow(rows: Rows, online: readonly string[], account: string) {
    // Fixed for as long as this follow lasts: other rows or computers need a new one. Those
    // without a scope key are dropped, since `#scopeOf` needs it.
    const hosts = [...byHost(rows)].filter(([host]) => hostScopeKey(this.ctl, host, 'code') !== undefined)
    const read = () => void this.#read(hosts, online, account)
    const copies = this.#soon(read)
    const answers = this.#soon(() => void this.ask(rows, online))
    const run = ({ kind, sessionId }: RunNotice) => {
      if (kind === 'end' && rows.some((row) => row.sessionId === sessionId)) answers.schedule()
    }
    const stops = [
      copies.cancel,
      answers.cancel,
      ...hosts.map(([host]) => onMirrorWrite(this.#scopeOf(host, account), copies.schedule)),
      ...hosts.map(([host]) => this.ctl.watchHost(host, { run })),
    ]
    read()
    return () => {
      // Makes a read under way stale, so it can't publish after the stop. All follows of one
      // object share this count: stop the old one before starting the next, or the new one's first
      // read is lost.
      this.#reading++
      for (const stop of stops) stop()
    }
  }

  /**
   * Calls during the wait join the timer already running and don't push it back: calls at 0 and
   * 1000 ms give one run at 1200. A steady stream of writes therefore can't hold the reading off
   * forever. The timer is forgotten before `act`, so a call from within it can start another.
   */
  #soon(act: () => void) {
    let cancel: (() => void) | undefined
    const schedule = () => {
      cancel ??= this.clock.after(restMs, () => {
        cancel = undefined
        act()
      })
    }
    return { schedule, cancel: () => cancel?.() }
  }

  #scopeOf = (host: string, account: string) =>
    mirrorScope(account, hostScopeKey(this.ctl, host, 'code'), 'code')

  async #read(hosts: readonly [string, Rows][], online: readonly string[], account: string) {
    const turn = ++this.#reading
    const isWanted = () => turn === this.#reading
    const kept = new Map<string, { text: string; at: number }>()
    await Promise.all(
      hosts.map(async ([host, rows]) => {
        const mirror = SessionMirror.forScope(this.#scopeOf(host, account))
        const list = await mirror.readList().catch(() => undefined)
        // A list that is missing or can't be read counts as empty; the times then come from the
        // copies alone.
        const listed = new Map((list ?? []).filter(isRecord).map((one) => [one.id, one]))
        const missing: AiColleague[] = []
        for (const row of rows) {
          if (!isWanted()) return
          const [session, live] = await Promise.all([
            mirror.readSession(row.sessionId).catch(() => undefined),
            mirror.readLive(row.sessionId).catch(() => undefined),
          ])
          // The latest of three: with 90 in the list, 50 in the copy and no live part it is 90.
          const at = Math.max(timeOf(listed.get(row.sessionId)), timeOf(session), timeOf(live))
          // A row without a copy still gets an entry, with empty text, so its time from the list
          // isn't lost.
          kept.set(this.keyOf(row), { text: session ? lastMessagePreview(session) : '', at })
          if (!session) missing.push(row)
        }
        if (isWanted() && online.includes(host)) this.#bring(host, missing, account)
      }),
    )
    // Replaces the whole map, unlike `told`, so colleagues no longer among the rows disappear from
    // it.
    if (isWanted()) this.change({ kept })
  }

  /** So that a tap on them has something to show. */
  #bring(host: string, rows: Rows, account: string) {
    const fresh = rows.filter((row) => !this.#fetched.has(this.keyOf(row)))
    if (!fresh.length) return
    // Marked before the fetch starts. Each mirror write leads to another read, and one that finds
    // the same conversation still missing must not ask for it again.
    for (const row of fresh) this.#fetched.add(this.keyOf(row))
    const fetchTail = makeSessionTailFetcher(computerOf(this.ctl, host, 'code'), () =>
      sessionsDeltaGate(this.ctl, host),
    )
    const sessions = fresh.map(({ sessionId: id }) => ({ id }))
    prefetchSessionTails(this.#scopeOf(host, account), sessions, { fetchTail }, { limit: tailsAhead })
  }
}

/**
 * Anything without a finite `updatedAt` counts as 0, so `Math.max` isn't spoiled by a NaN.
 */
const timeOf = (value: unknown) => (isRecord(value) && finiteNumber(value.updatedAt)) || 0

import { type Clock, inTime } from '#platform/clock.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import { sameAccount } from '#shared/account/names.ts'
import { type ImMessage, readMessages } from '#shared/im/messages.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { AnsweredMessages } from './AnsweredMessages.ts'
import type { ImThreadCache } from './ImThreadCache.ts'
import { LocalRows, type SentPart } from './LocalRows.ts'
import { type CatchUpResult, type PulledPage, pullSince } from './pullSince.ts'
import {
  doTouch,
  indexOfSeq,
  inOrder,
  isSameStretch,
  joined,
  messageAt,
  type Stretch,
  shownOf,
  withdrawn,
} from './stretch.ts'
import { WithdrawnTexts } from './WithdrawnTexts.ts'

const endOfAll = 2 ** 31 - 1
const windowSize = 50
const keepAfterMs = 200
const copyWithinMs = 2000

export interface ThreadView {
  /** All that is shown: the relay's messages by their place, then those on their way. */
  rows: readonly ImMessage[]
  /** False until the phone's copy or the relay has told anything. */
  isKnown: boolean
  /** There are messages before the first one. */
  hasEarlier: boolean
  isLoadingEarlier: boolean
  /** The last attempt to bring it up to date, or to read on in the past, has failed. */
  hasFailed: boolean
  /** It shows messages from long ago, and not those that come now. */
  isInPast: boolean
}

interface ThreadParts {
  signIn: Asker
  kept: ImThreadCache
  clock: Clock
  /** Hears of all messages that the relay has shown to have. */
  onPulled(conv: string, rows: readonly ImMessage[]): void
  /** Asks for the newest messages. */
  requestCatchUp(conv: string): void
}

export interface ThreadCatchUp extends CatchUpResult {
  /** New messages of others. */
  incoming: number
}

/** The messages of one conversation, as far as the phone has them. */
export class Thread extends Store<ThreadView> {
  /** Settles when the phone's copy was looked at. */
  ready: Promise<void>
  readonly local = new LocalRows(() => this.#show())
  readonly answered: AnsweredMessages
  readonly #withdrawn: WithdrawnTexts
  #known: Stretch | undefined
  /** A message that came while the chat was closed, with others missing before it. */
  #ahead: ImMessage | undefined
  /** Up to there the relay has shown all that is left of the conversation. */
  #seenThrough = 0
  /** Grows whenever everything under way is given up. */
  #turn = 0
  /** The turn in which newer messages of the past are under way. */
  #newerIn: number | undefined
  /** The newest messages take the place of all that is known. */
  #startsOver = false
  /** Messages may have been deleted or withdrawn unseen. */
  #isDoubtful = true
  /** Deleted for this account: an answer that was under way may still have them. */
  readonly #removed = new Set<number>()
  #cancelKeeping: (() => void) | undefined

  constructor(
    readonly conv: string,
    private readonly parts: ThreadParts,
  ) {
    super({
      rows: [],
      isKnown: false,
      hasEarlier: false,
      isLoadingEarlier: false,
      hasFailed: false,
      isInPast: false,
    })
    this.answered = new AnsweredMessages(parts.clock, (range) => this.#pull(range))
    this.#withdrawn = new WithdrawnTexts(parts.clock)
    this.ready = this.#readCopy()
  }

  /** The last place up to which nothing is missing; 0 where nothing is known. */
  get lastServerSeq() {
    return this.#known?.through ?? 0
  }

  /** The last place up to which everything shows: without a line, the newest message may be the very next. */
  get shownThrough() {
    const next = this.lastServerSeq + 1
    return this.#known && this.#ahead?.seq === next ? next : this.lastServerSeq
  }

  find = (seq: number) => messageAt(this.#known?.rows ?? [], seq)

  /** What the user withdrew moments ago, to write it anew. */
  withdrawnText = (seq: number) => this.#withdrawn.at(seq)

  /** Brings it up to date; nothing when that isn't wanted any more. */
  async catchUpConversation(): Promise<ThreadCatchUp | undefined> {
    const isWanted = this.#threadGuard()
    await this.ready
    if (!isWanted()) return undefined
    const result =
      this.lastServerSeq && !this.#startsOver
        ? await this.#loadLater(isWanted)
        : await this.#loadNewest(isWanted)
    if (!isWanted()) return undefined
    this.change({ hasFailed: result.failed, isKnown: this.#known !== undefined })
    if (result.complete) this.#seenThrough = Math.max(result.cursor, result.latest)
    this.local.passed(this.#seenThrough)
    if (this.#ahead) this.#show()
    if (!result.failed) this.answered.lookAgain()
    return result
  }

  async #loadNewest(isWanted: () => boolean): Promise<ThreadCatchUp> {
    const page = await this.#pull({ before: endOfAll, limit: windowSize })
    const failed = { cursor: this.lastServerSeq, latest: 0, incoming: 0, complete: false, failed: true }
    if (!page || !isWanted()) return failed
    const rows = inOrder(page.messages)
    if (page.count > 0 && rows.length === 0) return failed
    const cursor = rows.at(-1)?.seq ?? 0
    const isStart = page.count < windowSize
    const isEmpty = page.count === 0
    this.#startsOver = false
    this.#isDoubtful = false
    this.#take({ from: isStart ? 1 : rows[0]!.seq, through: cursor, rows }, true)
    // Where everything is deleted, the relay still tells how far it went.
    const complete = isEmpty || page.latest <= cursor
    return { cursor, latest: page.latest, incoming: 0, complete, failed: false }
  }

  async #loadLater(isWanted: () => boolean): Promise<ThreadCatchUp> {
    const before = this.lastServerSeq
    const start = this.#firstDoubtful()
    let incoming = 0
    this.#isDoubtful = false
    const result = await pullSince(start, {
      fetchPage: async (cursor, limit) => {
        const page = await this.#pull({ since: cursor, limit })
        return isWanted() ? page : undefined
      },
      apply: (page) => {
        incoming += page.rows.filter((row) => row.seq > before && this.#isFromOthers(row)).length
        this.#take(page)
      },
    })
    this.#isDoubtful ||= result.failed
    const isKnownEnd = result.complete && this.lastServerSeq === before && isWanted()
    if (!isKnownEnd || result.cursor >= before) return { ...result, incoming }
    if (result.cursor === start) {
      // None of the last messages is left: those before them may be gone as well.
      this.#startsOver = true
      return this.#loadNewest(isWanted)
    }
    this.#endAt(result.cursor)
    return { ...result, incoming }
  }

  /** The last messages are deleted. */
  #endAt(through: number) {
    const { from, rows } = this.#known!
    this.#known = { from, through, rows: rows.slice(0, indexOfSeq(rows, through + 1)) }
    this.#show()
    this.#keep()
  }

  /** After the last message, or before the last ones when these must be looked at again. */
  #firstDoubtful() {
    const { from, through, rows } = this.#known!
    if (!this.#isDoubtful) return through
    return (rows.length > windowSize ? rows.at(-windowSize)!.seq : from) - 1
  }

  #isFromOthers = ({ sender, type }: ImMessage) =>
    !sameAccount(sender, this.parts.signIn.me) && type !== 'revoke' && type !== 'revoked'

  /** Messages before the first one; false when they can't be had. */
  loadOlderMessages = async () => {
    const known = this.#known
    if (!known || known.from <= 1 || this.snapshot().isLoadingEarlier) return true
    this.change({ isLoadingEarlier: true })
    const isWanted = this.#threadGuard()
    const page = await this.#pull({ before: known.from, limit: windowSize })
    this.change({ isLoadingEarlier: false })
    if (!page) return false
    const rows = inOrder(page.messages)
    const from = page.count < windowSize ? 1 : rows[0]?.seq
    const isStillFirst = isWanted() && this.#known?.from === known.from
    if (from && isStillFirst) this.#take({ from, through: known.from - 1, rows })
    return true
  }

  /** Shows a message from long ago among its neighbours; the answer is the place to look at, if it can be had. */
  jumpToMessage = async (seq: number): Promise<number | undefined> => {
    await this.ready
    if (this.#known && seq >= this.#known.from && seq <= this.lastServerSeq) return this.#placeNear(seq)
    this.invalidateThread()
    const isWanted = this.#threadGuard()
    const start = Math.max(0, seq - windowSize / 2)
    const page = await this.#pull({ since: start, limit: windowSize })
    const rows = inOrder(page?.messages ?? [])
    const last = rows.at(-1)
    if (!isWanted()) return undefined
    if (!page || !last) {
      // What was on its way was given up for nothing.
      this.parts.requestCatchUp(this.conv)
      void this.loadNewerMessages()
      return undefined
    }
    const found: Stretch = { from: start + 1, through: last.seq, rows }
    const isApart = this.#known === undefined || !doTouch(this.#known, found)
    if (isApart) {
      this.invalidateThread()
      this.#startsOver = false
    }
    const isInPast = (this.snapshot().isInPast || isApart) && page.latest > last.seq
    this.change({ isInPast, hasFailed: false })
    this.#take(found, isApart)
    // What was on its way was given up.
    if (!this.snapshot().isInPast && this.lastServerSeq < page.latest) this.parts.requestCatchUp(this.conv)
    return this.#placeNear(seq)
  }

  /** Where a message has gone, the next one is there. */
  #placeNear(seq: number) {
    const { rows = [] } = this.#known ?? {}
    return (rows[indexOfSeq(rows, seq)] ?? rows.at(-1))?.seq
  }

  /** In the past, the messages after the last one. It ends where they reach the newest. */
  loadNewerMessages = async () => {
    if (!this.snapshot().isInPast || this.#newerIn === this.#turn) return
    const isWanted = this.#threadGuard()
    this.#newerIn = this.#turn
    this.change({ hasFailed: false })
    const { complete, failed } = await pullSince(this.lastServerSeq, {
      fetchPage: async (since, limit) => {
        const page = await this.#pull({ since, limit })
        return isWanted() ? page : undefined
      },
      apply: (page) => this.#take(page),
      pages: 1,
      size: windowSize,
    })
    if (!isWanted()) return
    this.#newerIn = undefined
    this.change({ hasFailed: failed, isInPast: !complete })
    if (complete) this.parts.requestCatchUp(this.conv)
  }

  /** Leaves the past for the newest messages. */
  backToLatest = () => {
    if (!this.snapshot().isInPast) return
    this.invalidateThread()
    this.#startsOver = true
    this.change({ isInPast: false, hasFailed: false })
    this.parts.requestCatchUp(this.conv)
  }

  /** Nobody looks at the past any more. */
  leavePast() {
    if (!this.snapshot().isInPast) return
    this.invalidateThread()
    this.#known = undefined
    this.change({ isInPast: false, isKnown: false, hasFailed: false })
    this.#show()
    this.ready = this.#readCopy()
  }

  /** Asks again for the messages around a place, whose cards may have changed. */
  reread = async (seq: number) => {
    const start = Math.floor((seq - 1) / windowSize) * windowSize
    const isWanted = this.#threadGuard()
    const page = await this.#pull({ since: start, limit: windowSize })
    const known = this.#known
    if (!page || !isWanted() || !known) return
    const rows = inOrder(page.messages).filter((row) => row.seq >= known.from && row.seq <= known.through)
    if (rows.length) this.#take({ from: rows[0]!.seq, through: rows.at(-1)!.seq, rows })
  }

  /** A message that came while nobody looked shows at once, until those before it are there. */
  showAhead(row: ImMessage) {
    if (row.seq <= this.lastServerSeq) return
    this.#ahead = row
    // A message of the user's own that the relay shows before it has answered: it is sent, and nobody waits any more.
    if (this.local.arrived([row])) this.parts.requestCatchUp(this.conv)
    this.#show()
  }

  /** What was deleted or withdrawn during an outage has told nobody. */
  doubt() {
    this.#isDoubtful = true
  }

  /** The message is deleted for this account. */
  remove(seq: number) {
    this.#removed.add(seq)
    if (!this.find(seq)) return this.#show()
    this.#edit((rows) => {
      const at = indexOfSeq(rows, seq)
      return rows.slice(0, at).concat(rows.slice(at + 1))
    })
  }

  /** The relay has withdrawn a message, though its list may not tell so yet. */
  withdraw(seq: number) {
    const row = this.find(seq)
    if (!row || row.type === 'revoked') return
    const gone = withdrawn(row)
    this.#withdrawn.note([gone], this.#ownTextAt)
    this.#edit((rows) => rows.map((other) => (other.seq === seq ? gone : other)))
  }

  #ownTextAt = (seq: number) => {
    const row = this.find(seq)
    return row?.type === 'text' && sameAccount(row.sender, this.parts.signIn.me) ? row.body : ''
  }

  edit(isOne: (row: ImMessage) => boolean, changes: Partial<ImMessage>) {
    this.#edit((rows) => rows.map((row) => (isOne(row) ? { ...row, ...changes } : row)))
  }

  /** The relay has taken a message of the user's, in these parts. */
  settle(baseId: string, parts: readonly SentPart[]) {
    this.local.settle(baseId, parts)
    this.local.passed(this.#seenThrough)
  }

  /** Drops what is under way. */
  invalidateThread() {
    this.#turn++
  }

  #edit(change: (rows: readonly ImMessage[]) => readonly ImMessage[]) {
    if (!this.#known) return
    this.#known = { ...this.#known, rows: change(this.#known.rows) }
    this.#show()
    this.#keep()
  }

  #threadGuard() {
    const turn = this.#turn
    return () => turn === this.#turn && this.parts.signIn.isCurrent()
  }

  async #pull(range: { before?: number; since?: number; limit: number }): Promise<PulledPage | undefined> {
    const query = new URLSearchParams({ conv: this.conv })
    for (const [name, value] of Object.entries(range)) query.set(name, String(value))
    const reply = await this.parts.signIn.ask('GET', `/app/im/pull?${query}`)
    const { messages, latest } = reply?.ok ?? {}
    if (!Array.isArray(messages)) return undefined
    const end = typeof latest === 'number' && Number.isFinite(latest) ? latest : 0
    return { messages: readMessages(messages), count: messages.length, latest: end }
  }

  #take(page: Stretch, replaces = false) {
    const newer = { ...page, rows: page.rows.filter(({ seq }) => !this.#removed.has(seq)).map(this.#asKnown) }
    this.#withdrawn.note(newer.rows, this.#ownTextAt)
    const before = this.#known
    // An answer for what is no longer shown would leave a gap.
    if (before && !replaces && !doTouch(before, newer)) return
    this.#known = before && !replaces ? joined(before, newer) : shownOf(newer)
    this.parts.onPulled(this.conv, newer.rows)
    const hasLost = this.local.arrived(newer.rows)
    if (!hasLost && before && isSameStretch(before, this.#known)) return
    this.#show()
    this.#keep()
  }

  /** What came once more stays the same object, so that nothing draws it again. */
  #asKnown = (row: ImMessage) => {
    const known = this.find(row.seq)
    return known && sameJson(known, row) ? known : row
  }

  #show() {
    const { seq = 0 } = this.#ahead ?? {}
    const end = Math.max(this.lastServerSeq, this.#seenThrough)
    if (seq <= end || this.#removed.has(seq)) this.#ahead = undefined
    const { rows = [], from = 1 } = this.#known ?? {}
    const { rows: local } = this.local
    const sent = local.filter(({ seq }) => seq > this.lastServerSeq && !this.#removed.has(seq))
    const newest = this.snapshot().isInPast ? [] : inOrder(this.#ahead ? [...sent, this.#ahead] : sent)
    this.change({
      rows: rows.concat(
        newest,
        local.filter(({ seq }) => !seq),
      ),
      isKnown: this.snapshot().isKnown || this.#known !== undefined,
      hasEarlier: from > 1,
    })
  }

  /** A browser's database may never answer; the relay's messages don't wait for that. */
  #readCopy() {
    const isWanted = this.#threadGuard()
    const shown = this.parts.kept.read(this.parts.signIn.me, this.conv).then((copy) => {
      if (!copy || !isWanted() || this.#known) return
      this.#known = copy
      this.#isDoubtful = true
      this.#show()
    })
    return inTime(this.parts.clock, copyWithinMs, shown, undefined)
  }

  /** Several pages in a row are written once. */
  #keep() {
    this.#cancelKeeping ??= this.parts.clock.after(keepAfterMs, () => {
      this.#cancelKeeping = undefined
      const { kept, signIn } = this.parts
      if (this.#known && !this.snapshot().isInPast && signIn.isCurrent())
        void kept.write(signIn.me, this.conv, this.#known)
    })
  }
}

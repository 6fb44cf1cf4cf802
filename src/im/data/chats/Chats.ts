import { tr } from '#i18n/locale.ts'
import { inTime } from '#platform/clock.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import type { ImEvent } from '#relay/socket/frames.ts'
import { sameAccount } from '#shared/account/names.ts'
import { isDirectChat, isGroupChat } from '#shared/im/conversationIds.ts'
import { type ImConversation, readConversation } from '#shared/im/conversations.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { isSeq } from '#shared/im/quotes.ts'
import { Listeners } from '#shared/Listeners.ts'
import { nextTask } from '#shared/nextTask.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { FreshChanges, lateMs } from '#shared/sync/late.ts'
import { outcomeWithinMs } from '#shared/sync/outcomeWithinMs.ts'
import { Reload } from '#shared/sync/Reload.ts'
import type { Surroundings } from '../surroundings.ts'
import { Arrivals } from './Arrivals.ts'
import { ImConversationCache } from './ImConversationCache.ts'
import { ReadPositionSubmitter } from './ReadPositionSubmitter.ts'
import { RowReader } from './RowReader.ts'
import { UnlistedChats } from './UnlistedChats.ts'
import {
  applyPendingReads,
  clearConversationUnread,
  firstUnreadSeqOf,
  type PendingReadMark,
  withArrival,
} from './unread.ts'

const shortestRestMs = 1000
/** Whoever looks sees what was done on another device a few seconds later. */
const longestNewsRestMs = 4000
/** Thousands of conversations are long in coming, and cost the user's data: they aren't asked for all the time. */
const restPerLoad = 4
const restPerRowMs = {
  news: 10,
  /** For what is hardly ever news to the user. */
  routine: 100,
  /** For a look whether the events have told everything. */
  check: 400,
}
/** Whoever checks does so twice a minute: the list is read once a minute at least. */
const longestCheckRestMs = 45_000

export interface ChatsView {
  /** As the relay orders them. */
  rows: readonly ImConversation[]
  /** Those that aren't in the list, but can be opened. */
  unlisted: readonly ImConversation[]
  /** Something is known, be it from an earlier start. */
  isLoaded: boolean
  /** The last attempt to load them has failed. */
  hasFailed: boolean
}

const isSetIn = (
  rows: readonly ImConversation[] | undefined,
  conv: string,
  setting: Partial<ImConversation>,
) => {
  const row = rows?.find(({ id }) => id === conv)
  return row !== undefined && sameJson({ ...row, ...setting }, row)
}

/** The user's conversations: one list for every screen, badge and notification. */
export class Chats extends Store<ChatsView> {
  /** Hears of each list that the relay sends, with the time at which it was asked. */
  readonly fetched = new Listeners<[rows: readonly ImConversation[], askedAt: number]>()
  /** The chat whose end the user looks at: what comes in there doesn't count as unread until it is shown. */
  inSight: () => string | undefined = () => undefined
  readonly #kept: ImConversationCache
  readonly #reader = new RowReader()
  readonly #reload = new Reload(() => this.#load())
  readonly #imReadMarks = new Map<string, PendingReadMark>()
  readonly #positions = new ReadPositionSubmitter((conv, seq) => this.#sendReadPosition(conv, seq))
  #index: { rows: readonly ImConversation[]; byId: ReadonlyMap<string, ImConversation> } | undefined
  readonly #unlisted: UnlistedChats
  readonly #arrived: Arrivals
  /** The last message of the user's in each direct chat that somebody has written after. */
  readonly #answered = new Map<string, number>()
  readonly #fresh: FreshChanges<readonly ImConversation[]>
  /** Grows with each change of which an older answer knows nothing. */
  #changes = 0
  #loadedAt = Number.NEGATIVE_INFINITY
  #loadTookMs = 0
  #isLoading = false
  /** When the list is wanted again, after the last one. */
  #wantedAfterMs = Number.POSITIVE_INFINITY
  #cancelSoon = () => {}
  #cancelLast = () => {}

  constructor(
    private readonly signIn: Asker,
    private readonly surroundings: Surroundings,
  ) {
    const kept = new ImConversationCache(signIn, surroundings)
    const unlisted = new UnlistedChats(surroundings.keyValue, signIn.me)
    const rows = kept.read()
    super({ rows, unlisted: unlisted.rows, isLoaded: rows.length > 0, hasFailed: false })
    this.#kept = kept
    this.#unlisted = unlisted
    this.#arrived = new Arrivals(surroundings.clock)
    this.#fresh = new FreshChanges(surroundings.clock, () => this.refreshSoon({ isRoutine: true }))
  }

  /** A group that isn't listed may be one that the user has left: its own record tells. */
  find = (conv: string) =>
    this.#listed(conv) ??
    (isGroupChat(conv) ? undefined : this.snapshot().unlisted.find(({ id }) => id === conv))

  /** The chat with one person, if there is one. */
  findDirect(username: string) {
    const { rows, unlisted } = this.snapshot()
    return [...rows, ...unlisted].find(({ kind, peer }) => kind === 'direct' && sameAccount(peer, username))
  }

  #listed(conv: string): ImConversation | undefined {
    const { rows } = this.snapshot()
    if (this.#index?.rows !== rows) this.#index = { rows, byId: new Map(rows.map((row) => [row.id, row])) }
    return this.#index.byId.get(conv)
  }

  /** Loads them; nothing when that fails. */
  refreshConversations = async (): Promise<readonly ImConversation[] | undefined> => {
    await this.#reload.refresh()
    return this.snapshot().hasFailed || !this.signIn.isCurrent() ? undefined : this.snapshot().rows
  }

  /**
   * Loads them after news that come in bursts, if wanted about one chat; what is routine has time. The list may lag
   * behind: it is loaded until it shows the message of which the news are, else once more in the end.
   */
  refreshSoon({ conv = '', isRoutine = false, seq = 0 } = {}) {
    if (!this.isOfInterest(conv)) return
    const { clock } = this.surroundings
    if (seq) this.#arrived.note(conv, seq, true)
    else if (!isRoutine) {
      this.#cancelLast()
      this.#cancelLast = clock.after(lateMs, () => this.refreshSoon({ conv, isRoutine: true }))
    }
    this.#wantedAfterMs = Math.min(this.#wantedAfterMs, this.#restMs(isRoutine ? 'routine' : 'news'))
    this.#schedule()
  }

  /** Whether news of a chat matter just now: out of sight only those that take a notification away. */
  isOfInterest(conv: string) {
    const row = this.#listed(conv)
    return !row || row.unread > 0 || row.unreadMark || !this.surroundings.isHidden()
  }

  #restMs(reason: keyof typeof restPerRowMs) {
    const restMs = Math.max(
      shortestRestMs,
      restPerLoad * this.#loadTookMs,
      restPerRowMs[reason] * this.snapshot().rows.length,
    )
    return reason === 'news' ? Math.max(this.#loadTookMs, Math.min(restMs, longestNewsRestMs)) : restMs
  }

  #schedule() {
    this.#cancelSoon()
    if (this.#isLoading || this.#wantedAfterMs === Number.POSITIVE_INFINITY) return
    const { clock } = this.surroundings
    const inMs = this.#loadedAt + this.#wantedAfterMs - clock.now()
    this.#cancelSoon = clock.after(inMs, () => void this.refreshConversations())
  }

  /** In case an event got lost: loads them if that is long ago. */
  check() {
    const { clock } = this.surroundings
    const restMs = Math.min(this.#restMs('check'), longestCheckRestMs)
    const isOld = clock.now() - this.#loadedAt >= restMs
    if (isOld || this.snapshot().hasFailed) void this.refreshConversations()
  }

  async #load() {
    const { clock } = this.surroundings
    const [changes, askedAt, marks] = [this.#changes, clock.now(), new Map(this.#imReadMarks)]
    this.#isLoading = true
    this.#wantedAfterMs = Number.POSITIVE_INFINITY
    this.#cancelSoon()
    const reply = await this.signIn.ask('GET', '/app/im/conversations?private=1&activityVersion=3')
    const told = this.#reader.read(reply?.ok?.conversations)
    // To read hundreds takes a slow phone as long as to draw them: a finger is answered in between.
    await nextTask()
    const now = clock.now()
    this.#isLoading = false
    this.#loadedAt = now
    this.#loadTookMs = told ? now - askedAt : 0
    const nextInMs = told ? this.#arrived.follow(told) : Number.POSITIVE_INFINITY
    this.#wantedAfterMs = Math.min(this.#wantedAfterMs, Math.max(this.#restMs('news'), nextInMs))
    this.#schedule()
    if (!reply || !this.signIn.isCurrent() || changes !== this.#changes) return
    if (!told) return this.change({ hasFailed: true })
    const rows = this.#fresh.over(told)
    const ids = new Set(rows.map(({ id }) => id))
    this.#unlisted.add(...this.snapshot().rows.filter(({ id }) => !ids.has(id)))
    this.#unlisted.remove(ids)
    const inSight = this.inSight()
    const counted = applyPendingReads(rows, this.#imReadMarks, marks).map((row) => {
      const known = this.#listed(row.id)
      if (known && this.#arrived.has(row.id)) return known
      return row.id === inSight ? clearConversationUnread(row, undefined, true) : row
    })
    this.#show(this.#withKnown(counted), { isLoaded: true, hasFailed: false })
    this.fetched.tell(this.snapshot().rows, askedAt)
  }

  /** Conversations that haven't changed stay the same objects, so that nothing draws them again. */
  #withKnown(rows: readonly ImConversation[]) {
    const before = this.snapshot().rows
    const merged = rows.map((row) => {
      const known = this.#listed(row.id)
      return sameJson(known, row) ? known! : row
    })
    return merged.length === before.length && merged.every((row, at) => row === before[at]) ? before : merged
  }

  #show(rows: readonly ImConversation[], more: Partial<ChatsView> = {}) {
    if (rows !== this.snapshot().rows) this.#kept.write(rows)
    this.change({ ...more, rows, unlisted: this.#unlisted.rows })
  }

  #edit(conv: string, edit: (row: ImConversation) => ImConversation) {
    const known = this.#listed(conv)
    const edited = known && edit(known)
    if (edited === known) return
    this.#show(this.snapshot().rows.map((row) => (row === known ? edited! : row)))
  }

  /** The relay has begun a chat with somebody: that is remembered until a list tells more of it. */
  begin = (conv: string, peer: string) => this.#begin({ id: conv, kind: 'direct', peer })

  /** The relay has begun a chat with an AI colleague, or with the assistant of a computer. */
  beginPrivate(conv: string, { colleagueId, host }: { colleagueId?: string; host?: string }) {
    const kind = host === undefined ? 'colleague-private' : 'assistant-private'
    this.#begin({ id: conv, kind, colleagueId, assistantHostId: host })
  }

  #begin(told: { id: string; kind: string; [field: string]: string | undefined }) {
    const row = readConversation(told)
    if (!row || this.#listed(row.id)) return
    this.#unlisted.add(row)
    this.#show([row, ...this.snapshot().rows])
  }

  /** It was deleted from the list, and stays within reach. */
  noteUnlisted(row: ImConversation) {
    this.#unlisted.add(row)
    const withoutIt = (rows: readonly ImConversation[]) =>
      rows.filter(({ id, lastSeq }) => id !== row.id || lastSeq > row.lastSeq)
    if (this.#listed(row.id)) this.#fresh.add(withoutIt)
    this.#show(withoutIt(this.snapshot().rows))
  }

  /** Nobody can open it any more. */
  forget(conv: string) {
    this.#unlisted.remove(new Set([conv]))
    this.change({ unlisted: this.#unlisted.rows })
  }

  /**
   * A message has come: what its event tells shows at once. False where only a new list can tell the rest. An own message
   * may have been long on its way, or come from another device: whether others' before it were read, the relay knows. It
   * is asked after the first of several, and tells of a later reading by itself.
   */
  noteArrival({ conv = '', from, mentioned = false, privateMessage, seq = 0, sys }: ImEvent): boolean {
    const row = this.#listed(conv)
    if (!row) return false
    if (seq <= row.lastSeq) return true
    this.#arrived.note(conv, seq)
    const isOwn = sameAccount(from, this.signIn.me)
    const isUnread = !isOwn && this.inSight() !== conv && (!sys || privateMessage === true)
    this.#edit(conv, (row) => withArrival(row, { seq, isUnread, mentioned }))
    const isAnother = row.last?.seq === row.lastSeq && sameAccount(row.last.sender, this.signIn.me)
    if (isOwn && row.unread && !isAnother) return false
    return this.surroundings.isHidden() || (seq === row.lastSeq + 1 && !sys && !privateMessage)
  }

  /** Only what was said tells with whom a chat is that was deleted from the list on another device. */
  #learnPeer(conv: string, rows: readonly ImMessage[]) {
    const { me } = this.signIn
    const said = rows.find(
      ({ agent, sender, type }) => !agent && type !== 'system' && !sameAccount(sender, me),
    )
    const row = said && readConversation({ id: conv, kind: 'direct', peer: said.sender })
    if (row) this.noteUnlisted(row)
  }

  /** The words of a conversation's newest message. */
  noteWords = (conv: string, rows: readonly ImMessage[]) => {
    if (isDirectChat(conv) && !this.find(conv)) this.#learnPeer(conv, rows)
    const known = this.#listed(conv)?.last?.seq ?? 0
    const newest = rows.findLast(({ seq }) => seq > known)
    // What was withdrawn may have been the last message.
    if (newest?.type === 'revoke') this.refreshSoon()
    else if (newest) this.#edit(conv, (row) => ({ ...row, last: newest }))
  }

  /**
   * Whoever answers in a direct chat has mostly read what was there, but only the relay knows. It is asked after the first
   * answer to a message, and tells of a later reading by itself.
   */
  noteAnswer(conv: string, rows: readonly ImMessage[]) {
    if (!isDirectChat(conv)) return
    const isOwn = ({ sender }: ImMessage) => sameAccount(sender, this.signIn.me)
    const answer = rows.findLastIndex((row) => !isOwn(row))
    const answered = rows.slice(0, answer).findLast(isOwn)?.seq ?? 0
    if (answered <= Math.max(this.#listed(conv)?.peerReadSeq ?? 0, this.#answered.get(conv) ?? 0)) return
    this.#answered.set(conv, answered)
    this.refreshSoon({ conv })
  }

  /** Everything up to this place was read: that shows at once, and the relay hears of it. */
  markConversationRead(conv: string, seq: number): Promise<boolean> {
    if (!conv || !isSeq(seq) || !this.signIn.isCurrent()) return Promise.resolve(false)
    const mark = this.#imReadMarks.get(conv)
    // Marked unread elsewhere since: the same place has to be told again.
    const isRepeated = mark?.acknowledged && this.#listed(conv)?.unreadMark
    if (isRepeated) this.#positions.reset(conv)
    if (!mark || seq > mark.seq || isRepeated)
      this.#imReadMarks.set(conv, { seq: Math.max(seq, mark?.seq ?? 0) })
    if (this.#listed(conv)?.unreadMark) this.#keep(conv, { unreadMark: false })
    this.#edit(conv, (row) => clearConversationUnread(row, seq))
    const { acknowledged, seq: furthest } = this.#imReadMarks.get(conv)!
    return acknowledged ? Promise.resolve(true) : this.#positions.submit(conv, furthest)
  }

  /** The relay tells how far the user has read, be it on another device. */
  noteOwnReading(conv: string, seq: number) {
    const row = this.#listed(conv)
    if (!row?.unread || seq < (firstUnreadSeqOf(row) ?? 0)) return
    if (seq < row.lastSeq) return this.refreshSoon({ conv })
    if (seq > (this.#imReadMarks.get(conv)?.seq ?? 0))
      this.#imReadMarks.set(conv, { seq, acknowledged: true })
    this.#edit(conv, (row) => clearConversationUnread(row, seq))
  }

  async #sendReadPosition(conv: string, seq: number) {
    const mark = this.#imReadMarks.get(conv)
    if (!mark || seq > mark.seq) return false
    const reply = await this.signIn.ask('POST', '/app/im/read', { body: { conv, seq } })
    // Somebody who has left the conversation has nothing to read there.
    if (reply?.error !== undefined && [403, 404].includes(reply.status ?? 0)) this.#imReadMarks.delete(conv)
    if (!reply?.ok) return false
    if (seq === mark.seq && this.#imReadMarks.get(conv) === mark) {
      this.#imReadMarks.set(conv, { seq: mark.seq, acknowledged: true })
    }
    return true
  }

  /** Tells the relay again what it hasn't heard. */
  submitMarks() {
    for (const [conv, { acknowledged, seq }] of this.#imReadMarks)
      if (!acknowledged) void this.#positions.submit(conv, seq)
  }

  /** Lists that were asked for before now show what is no longer so. The answer is the new one, if it comes in time. */
  #outdate() {
    this.#changes++
    return this.lookAgain()
  }

  /** Loads them to see whether something has happened whose answer got lost; nothing when that fails or takes long. */
  lookAgain = () => inTime(this.surroundings.clock, outcomeWithinMs, this.refreshConversations(), undefined)

  /** The answer is why it failed. */
  setUnreadMark = async (conv: string, marked: boolean): Promise<string | undefined> => {
    if (marked) this.#imReadMarks.delete(conv)
    const mark = this.#imReadMarks.get(conv)
    this.#edit(conv, (row) => ({ ...row, unreadMark: marked }))
    let error: string | undefined
    await this.#positions.runExclusive(conv, async () => {
      const reply = await this.signIn.ask('POST', '/app/im/conversations/mark-unread', {
        body: { conv, marked },
      })
      if (reply?.error !== undefined) error = reply.error || tr('操作失败')
      return reply?.ok !== undefined
    })
    if (error === undefined) this.#keep(conv, { unreadMark: marked })
    const look = this.#outdate()
    if (error === undefined || isSetIn(await look, conv, { unreadMark: marked })) return undefined
    if (this.#imReadMarks.get(conv) === mark) this.#edit(conv, (row) => ({ ...row, unreadMark: !marked }))
    return error
  }

  /** Lists that come late don't undo it. */
  #keep(conv: string, setting: Partial<ImConversation>) {
    this.#fresh.add((rows) => rows.map((row) => (row.id === conv ? { ...row, ...setting } : row)))
  }

  setPinned = (conv: string, pinned: boolean) => this.#set(conv, 'pin', { pinned })
  setMuted = (conv: string, muted: boolean) => this.#set(conv, 'mute', { muted })

  async #set(conv: string, path: 'mute' | 'pin', setting: { muted: boolean } | { pinned: boolean }) {
    const before = this.#listed(conv)
    this.#edit(conv, (row) => ({ ...row, ...setting }))
    const reply = await this.signIn.ask('POST', `/app/im/conversations/${path}`, {
      body: { conv, ...setting },
    })
    if (!reply) return undefined
    if (reply.ok) this.#keep(conv, setting)
    const look = this.#outdate()
    if (reply.ok || isSetIn(await look, conv, setting)) return undefined
    if (before) this.#edit(conv, (row) => ({ ...row, muted: before.muted, pinned: before.pinned }))
    return reply.error
  }

  /** The phone may end the app before long. */
  putAway = () => this.#kept.writeDue()

  end() {
    this.putAway()
    this.#wantedAfterMs = Number.POSITIVE_INFINITY
    this.#cancelSoon()
    this.#cancelLast()
    this.#reload.stop()
  }
}

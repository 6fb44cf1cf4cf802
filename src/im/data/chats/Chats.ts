import { tr } from '#i18n/locale.ts'
import { type ImConversation, readConversation } from '#shared/im/conversations.ts'
import { isSeq } from '#shared/im/quotes.ts'
import { Listeners } from '#shared/Listeners.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { Reload } from '#shared/sync/Reload.ts'
import type { Asker } from '../SignIn.ts'
import type { Surroundings } from '../surroundings.ts'
import { KeptChats } from './KeptChats.ts'
import { ReadPositionSubmitter } from './ReadPositionSubmitter.ts'
import { RowReader } from './RowReader.ts'
import { applyPendingReads, type ReadMark, readUpTo } from './unread.ts'

const shortestPauseMs = 1000
/** Thousands of conversations are long in coming: they aren't asked for all the time. */
const restPerLoad = 4

export interface ChatsView {
  /** As the relay orders them. */
  rows: readonly ImConversation[]
  /** Something is known, be it from an earlier start. */
  isLoaded: boolean
  /** The last attempt to load them has failed. */
  hasFailed: boolean
}

/** The user's conversations: one list for every screen, badge and notification. */
export class Chats extends Store<ChatsView> {
  /** Hears of each list that the relay sends, with the time at which it was asked. */
  readonly fetched = new Listeners<[rows: readonly ImConversation[], askedAt: number]>()
  /** The chat whose end the user looks at: what comes in there doesn't count as unread until it is shown. */
  inSight: () => string | undefined = () => undefined
  readonly #kept: KeptChats
  readonly #reader = new RowReader()
  readonly #reload = new Reload(() => this.#load())
  readonly #marks = new Map<string, ReadMark>()
  readonly #positions = new ReadPositionSubmitter((conv, seq) => this.#sendPosition(conv, seq))
  #index: { rows: readonly ImConversation[]; byId: ReadonlyMap<string, ImConversation> } | undefined
  /** Grows with each change of which an older answer knows nothing. */
  #changes = 0
  #nextAt = Number.NEGATIVE_INFINITY
  #cancelSoon: (() => void) | undefined

  constructor(
    private readonly signIn: Asker,
    private readonly surroundings: Surroundings,
  ) {
    const kept = new KeptChats(surroundings.keyValue, signIn.me)
    const rows = kept.read()
    super({ rows, isLoaded: rows.length > 0, hasFailed: false })
    this.#kept = kept
  }

  find(conv: string): ImConversation | undefined {
    const { rows } = this.snapshot()
    if (this.#index?.rows !== rows) this.#index = { rows, byId: new Map(rows.map((row) => [row.id, row])) }
    return this.#index.byId.get(conv)
  }

  /** Loads them; nothing when that fails. */
  refresh = async (): Promise<readonly ImConversation[] | undefined> => {
    this.#cancelSoon?.()
    this.#cancelSoon = undefined
    await this.#reload.refresh()
    return this.snapshot().hasFailed || !this.signIn.isCurrent() ? undefined : this.snapshot().rows
  }

  /** The same for news that come in bursts. */
  refreshSoon() {
    const { clock } = this.surroundings
    this.#cancelSoon ??= clock.after(this.#nextAt - clock.now(), () => void this.refresh())
  }

  async #load() {
    const { clock } = this.surroundings
    const [changes, askedAt, marks] = [this.#changes, clock.now(), new Map(this.#marks)]
    const reply = await this.signIn.ask('GET', '/app/im/conversations?private=1&activityVersion=3')
    const now = clock.now()
    this.#nextAt = now + Math.max(shortestPauseMs, restPerLoad * (now - askedAt))
    if (!reply || changes !== this.#changes) return
    const rows = this.#reader.read(reply.ok?.conversations)
    if (!rows) return this.change({ hasFailed: true })
    const inSight = this.inSight()
    const counted = applyPendingReads(rows, this.#marks, marks).map((row) =>
      row.id === inSight ? readUpTo(row, undefined, true) : row,
    )
    this.#show(this.#withKnown(counted), { isLoaded: true, hasFailed: false })
    this.fetched.tell(this.snapshot().rows, askedAt)
  }

  /** Conversations that haven't changed stay the same objects, so that nothing draws them again. */
  #withKnown(rows: readonly ImConversation[]) {
    const before = this.snapshot().rows
    const merged = rows.map((row) => {
      const known = this.find(row.id)
      return sameJson(known, row) ? known! : row
    })
    return merged.length === before.length && merged.every((row, at) => row === before[at]) ? before : merged
  }

  #show(rows: readonly ImConversation[], more: Partial<ChatsView> = {}) {
    if (rows !== this.snapshot().rows) this.#kept.write(rows)
    this.change({ ...more, rows })
  }

  #edit(conv: string, edit: (row: ImConversation) => ImConversation) {
    const known = this.find(conv)
    const edited = known && edit(known)
    if (edited === known) return
    this.#show(this.snapshot().rows.map((row) => (row === known ? edited! : row)))
  }

  /** The relay has begun a chat with somebody, and the next list will tell more of it. */
  begin(conv: string, peer: string) {
    const row = readConversation({ id: conv, kind: 'direct', peer })
    if (row && !this.find(conv)) this.#show([row, ...this.snapshot().rows])
  }

  /** Everything up to this place was read: that shows at once, and the relay hears of it. */
  markConversationRead(conv: string, seq: number): Promise<boolean> {
    if (!conv || !isSeq(seq) || !this.signIn.isCurrent()) return Promise.resolve(false)
    const mark = this.#marks.get(conv)
    // Marked unread elsewhere since: the same place has to be told again.
    const isRepeated = mark?.acknowledged && this.find(conv)?.unreadMark
    if (isRepeated) this.#positions.reset(conv)
    if (!mark || seq > mark.seq || isRepeated) this.#marks.set(conv, { seq: Math.max(seq, mark?.seq ?? 0) })
    this.#edit(conv, (row) => readUpTo(row, seq))
    const { acknowledged, seq: furthest } = this.#marks.get(conv)!
    return acknowledged ? Promise.resolve(true) : this.#positions.submit(conv, furthest)
  }

  async #sendPosition(conv: string, seq: number) {
    const mark = this.#marks.get(conv)
    if (!mark || seq > mark.seq) return false
    const reply = await this.signIn.ask('POST', '/app/im/read', { conv, seq })
    // Somebody who has left the conversation has nothing to read there.
    if (reply?.error !== undefined && [403, 404].includes(reply.status ?? 0)) this.#marks.delete(conv)
    if (!reply?.ok) return false
    if (seq === mark.seq && this.#marks.get(conv) === mark) {
      this.#marks.set(conv, { seq: mark.seq, acknowledged: true })
      this.refreshSoon()
    }
    return true
  }

  /** Tells the relay again what it hasn't heard. */
  submitMarks() {
    for (const [conv, { acknowledged, seq }] of this.#marks)
      if (!acknowledged) void this.#positions.submit(conv, seq)
  }

  /** Lists that were asked for before now show what is no longer so. */
  #outdate() {
    this.#changes++
    void this.refresh()
  }

  /** The answer is why it failed. */
  setUnreadMark = async (conv: string, marked: boolean): Promise<string | undefined> => {
    if (marked) this.#marks.delete(conv)
    const mark = this.#marks.get(conv)
    this.#edit(conv, (row) => ({ ...row, unreadMark: marked }))
    let error: string | undefined
    await this.#positions.runExclusive(conv, async () => {
      const reply = await this.signIn.ask('POST', '/app/im/conversations/mark-unread', { conv, marked })
      if (reply?.error !== undefined) error = reply.error || tr('操作失败')
      return reply?.ok !== undefined
    })
    if (error !== undefined && this.#marks.get(conv) === mark)
      this.#edit(conv, (row) => ({ ...row, unreadMark: !marked }))
    this.#outdate()
    return error
  }

  setPinned = (conv: string, pinned: boolean) => this.#set(conv, 'pin', { pinned })
  setMuted = (conv: string, muted: boolean) => this.#set(conv, 'mute', { muted })

  async #set(conv: string, path: 'mute' | 'pin', setting: { muted: boolean } | { pinned: boolean }) {
    const before = this.find(conv)
    this.#edit(conv, (row) => ({ ...row, ...setting }))
    const reply = await this.signIn.ask('POST', `/app/im/conversations/${path}`, { conv, ...setting })
    if (reply?.error !== undefined && before)
      this.#edit(conv, (row) => ({ ...row, muted: before.muted, pinned: before.pinned }))
    if (reply) this.#outdate()
    return reply?.error
  }

  end() {
    this.#cancelSoon?.()
    this.#reload.stop()
  }
}

import { tr } from '#i18n/locale.ts'
import { inTime } from '#platform/clock.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import { isValidDissolveDays, maxGroupDissolveDays, minGroupDissolveDays } from '#shared/im/groups.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { FreshChanges, fewLooksMs, LateList } from '#shared/sync/late.ts'
import { outcomeWithinMs } from '#shared/sync/outcomeWithinMs.ts'
import { writtenDigits } from '#shared/text/numbers.ts'
import type { Chats } from '../chats/Chats.ts'
import type { Notice } from '../Notice.ts'
import type { News } from '../news/News.ts'
import type { Surroundings } from '../surroundings.ts'
import type { Threads } from '../threads/Threads.ts'
import {
  type GroupEvent,
  type GroupRole,
  type ImGroupInfo,
  readGroupInfo,
  reduceGroupEvent,
} from './groupRecord.ts'

const freshMs = 5000
const newsPauseMs = 800
const dayMs = 24 * 3_600_000

interface GroupView {
  /** Nothing until the relay has told it for the first time. */
  info: ImGroupInfo | undefined
  isLoading: boolean
  /** The last attempt to load it has failed; what was known stays. */
  hasFailed: boolean
  /** The user has left it, was removed, or it is dissolved. */
  isGone: boolean
}

export interface GroupParts {
  chats: Pick<Chats, 'find' | 'forget' | 'refreshConversations'>
  news: Pick<News, 'miss'>
  notice: Pick<Notice, 'showImNotice'>
  signIn: Asker
  surroundings: Pick<Surroundings, 'clock' | 'ingestColleagueAvatars'>
  threads: Pick<Threads, 'catchUp'>
}

/** The answer to a change: why it failed, or nothing. */
export type Outcome = Promise<string | undefined>

/** One group: who is in it, and what its members may change. */
export class Group extends Store<GroupView> {
  /** Grows with each load and each change, of which an older answer knows nothing. */
  #turn = 0
  #loadedAt = Number.NEGATIVE_INFINITY
  #loading: Promise<ImGroupInfo | undefined> | undefined
  /** The last message in which the group says that something about it changed. */
  #noticeSeq: number | undefined
  #listedTitle: string | undefined
  #cancelReload = () => {}
  readonly #fresh: FreshChanges<ImGroupInfo>
  readonly news: LateList

  constructor(
    readonly conv: string,
    private readonly parts: GroupParts,
  ) {
    super({ info: undefined, isLoading: false, hasFailed: false, isGone: false })
    this.#listedTitle = parts.chats.find(conv)?.title
    const { clock } = parts.surroundings
    this.#fresh = new FreshChanges(clock, () => this.loadGroupInfo())
    this.news = new LateList(
      clock,
      () => this.loadGroupInfo(),
      () => this.snapshot().info,
      fewLooksMs,
    )
  }

  /** Loads it anew; the answer is what the relay told, also when it is outdated by now. */
  loadGroupInfo = (): Promise<ImGroupInfo | undefined> => {
    const loading = this.#load().finally(() => {
      if (this.#loading === loading) this.#loading = undefined
    })
    this.#loading = loading
    return loading
  }

  /** The same, unless somebody did so moments ago. False when nothing could be had. */
  loadRoster = async () => {
    const isFresh = this.parts.surroundings.clock.now() - this.#loadedAt < freshMs
    return isFresh || (await (this.#loading ?? this.loadGroupInfo())) !== undefined
  }

  async #load() {
    const turn = ++this.#turn
    this.#cancelReload()
    this.change({ isLoading: true })
    const { chats, news, surroundings } = this.parts
    const reply = await this.askForInfo()
    const told = readGroupInfo(reply?.ok, this.conv)
    const info = told && this.#fresh.over(told)
    const agents = reply?.ok?.agents
    if (Array.isArray(agents)) surroundings.ingestColleagueAvatars(agents)
    if (turn !== this.#turn) return info
    if (info) this.#loadedAt = surroundings.clock.now()
    if (isUncertain(reply)) news.miss('group', this.conv)
    const isRefused = reply?.error !== undefined && [403, 404].includes(reply.status ?? 0)
    const isGone = !info && (isRefused || this.snapshot().isGone)
    if (isRefused) chats.forget(this.conv)
    this.#show(info, { isLoading: false, hasFailed: !info, isGone })
    return info
  }

  #show(info = this.snapshot().info, more: Partial<GroupView> = {}) {
    const known = this.snapshot().info
    this.change({ ...more, info: sameJson(info, known) ? known : info })
  }

  #path = (rest = '') => `/app/im/groups/${encodeURIComponent(this.conv)}${rest}`

  #post = (rest: string, body: object = {}) => this.parts.signIn.ask('POST', this.#path(rest), { body })

  /** The relay has made a change. */
  apply(event: GroupEvent) {
    this.#fresh.add((info) => reduceGroupEvent(info, event))
    this.#preview(event)
  }

  /** An answer that was under way doesn't undo it. */
  #preview(event: GroupEvent) {
    const { info } = this.snapshot()
    if (!info) return
    this.#turn++
    this.#show(reduceGroupEvent(info, event), { isLoading: false })
  }

  /**
   * Its row in the list of chats. There is none for a group that the user isn't in, nor for one
   * whose chat was deleted from the list: once it is missing, the relay is asked which it is.
   */
  noteRow(row: Pick<ImConversation, 'title'> | undefined) {
    const listed = this.#listedTitle
    this.#listedTitle = row?.title
    if (row) this.change({ isGone: false })
    if (listed === undefined || listed === row?.title) return
    if (!row) {
      this.#turn++
      this.change({ isGone: true, isLoading: false })
    }
    this.#reloadSoon()
  }

  /** The group tells in messages of its own who came, went or got another part. */
  noteMessages(rows: readonly ImMessage[]) {
    const newest = rows.findLast(({ type }) => type === 'system')?.seq ?? 0
    const isNews = this.#noticeSeq !== undefined && newest > this.#noticeSeq
    this.#noticeSeq = Math.max(newest, this.#noticeSeq ?? 0)
    if (isNews) this.#reloadSoon()
  }

  #reloadSoon() {
    this.#cancelReload()
    this.#cancelReload = this.parts.surroundings.clock.after(newsPauseMs, () => void this.loadGroupInfo())
  }

  /** Looks at everything that a change may have touched. */
  async refreshAll() {
    const rows = await this.parts.chats.refreshConversations()
    if (rows) this.noteRow(rows.find(({ id }) => id === this.conv))
    if (this.snapshot().isGone) return
    await this.loadGroupInfo()
    if (!this.snapshot().isGone) void this.parts.threads.catchUp(this.conv)
  }

  /** The way of every change: the relay's word first, then what shows. */
  async runGroupOperation(
    request: () => Promise<Answer | undefined>,
    event?: GroupEvent,
    quiet = false,
  ): Outcome {
    const reply = await request()
    if (!reply) return undefined
    if (!reply.ok && !(await this.#hasHappened(event))) {
      if (!quiet) this.parts.notice.showImNotice(reply.error)
      return reply.error
    }
    if (event) this.apply(event)
    await this.refreshAll()
    return undefined
  }

  /** News may ask once more meanwhile: only the last answer tells whether the group is gone. */
  async #loadNewest() {
    let info = await this.loadGroupInfo()
    while (this.#loading) info = await this.#loading
    return info
  }

  /**
   * Whether a change is made, whatever the answer: that may be lost, or be about a second request, with which browsers
   * follow one whose line broke.
   */
  async #hasHappened(event: GroupEvent | undefined) {
    const { clock } = this.parts.surroundings
    const info = await inTime(clock, outcomeWithinMs, this.#loadNewest(), undefined)
    // Whoever leaves a group, or ends it, wants it gone; any other change is lost with it.
    if (!info) return event === undefined && this.snapshot().isGone
    return event !== undefined && sameJson(reduceGroupEvent(info, event), info)
  }

  /** Whoever types the name tells the error beside it. */
  renameGroupChat = async (typed: string): Outcome => {
    const title = typed.trim()
    if (!title || title === this.snapshot().info?.title) return undefined
    return this.runGroupOperation(() => this.#post('/title', { title }), { kind: 'title', title }, true)
  }

  /** An empty one takes the announcement away. */
  publishAnnouncement = (typed: string): Outcome => {
    const text = typed.trim()
    const event: GroupEvent = { kind: 'announcement', announcement: text }
    return this.runGroupOperation(() => this.#post('/announcement', { text }), event, true)
  }

  /** Shows at once. */
  setVoiceAutoAgent = (enabled: boolean): Outcome => {
    const event: GroupEvent = { kind: 'voice', enabled }
    this.#preview(event)
    return this.runGroupOperation(async () => {
      const reply = await this.#post('/voice-auto-agent', { enabled })
      if (!reply?.ok) this.#preview({ kind: 'voice', enabled: !enabled })
      return reply
    }, event)
  }

  /** In how many days a temporary group ends, as it was typed. */
  commitDissolveDays = async (typed: string): Outcome => {
    if (!typed.trim()) return undefined
    const days = Number(writtenDigits(typed))
    if (isValidDissolveDays(days)) {
      const at = this.parts.surroundings.clock.now() + days * dayMs
      return this.runGroupOperation(() => this.#post('/dissolve', { days }), { kind: 'ends', at })
    }
    const refusal = dissolveDaysRefusal()
    this.parts.notice.showImNotice(refusal)
    return refusal
  }

  setRole = (username: string, role: Exclude<GroupRole, 'owner'>): Outcome =>
    this.runGroupOperation(() => this.#post('/role', { username, role }), { kind: 'role', username, role })

  /** Makes somebody else the owner. */
  transfer = (username: string): Outcome => {
    const { me } = this.parts.signIn
    return this.runGroupOperation(() => this.#post('/transfer', { username }), {
      kind: 'transfer',
      username,
      me,
    })
  }

  kick = (username: string): Outcome =>
    this.runGroupOperation(() => this.askToKick(username), { kind: 'kick', username })

  removeAgent = (colleagueId: string): Outcome =>
    this.runGroupOperation(() => this.askToRemoveAgent(colleagueId), { kind: 'agent-remove', colleagueId })

  leave = (): Outcome => this.runGroupOperation(() => this.#post('/leave'))
  dissolve = (): Outcome => this.runGroupOperation(() => this.parts.signIn.ask('DELETE', this.#path()))

  /** The bare requests, for whoever sends several. */
  askForInfo = () => this.parts.signIn.ask('GET', this.#path())
  askToKick = (username: string) => this.#post('/kick', { username })
  askToInvite = (username: string) => this.#post('/invite', { username })
  askToAddAgent = (colleagueId: string) => this.#post('/agents', { colleagueId })
  askToRemoveAgent = (colleagueId: string) =>
    this.parts.signIn.ask('DELETE', this.#path(`/agents/${encodeURIComponent(colleagueId)}`))
}

export const dissolveDaysRefusal = () =>
  `${tr('解散天数只能填')} ${minGroupDissolveDays}-${maxGroupDissolveDays}`

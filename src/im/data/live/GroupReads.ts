import type { Asker } from '#relay/http/SignedIn.ts'
import { sameAccount } from '#shared/account/names.ts'
import { readImAux, writeImAux } from '#shared/im/auxStore.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import { type ReceiptMember, readReceiptMembers } from '#shared/im/readReceipts.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { finiteNumber, isCount, isRecord, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { calmly } from '#shared/sync/calmly.ts'
import { fewLooksMs, LateList } from '#shared/sync/late.ts'
import type { Chats } from '../chats/Chats.ts'
import type { Group } from '../groups/Group.ts'
import type { News } from '../news/News.ts'
import { PerChat } from '../PerChat.ts'
import type { Surroundings } from '../surroundings.ts'
import type { Threads } from '../threads/Threads.ts'

const changePauseMs = 3000
/** The phone has little room for what the first drawing needs. */
const mostKeptMembers = 200

/** How far the others in a group have read. */
interface GroupReceipts {
  /** The newest message of which this tells. */
  through: number
  members: readonly ReceiptMember[]
}

interface Reads {
  through: number
  reads: readonly { username: string; seq: number }[]
}

/** All positions; nothing when one of them is broken, since a count without it would be wrong. */
function readPositions(list: unknown): Reads['reads'] | undefined {
  if (!Array.isArray(list)) return undefined
  const reads = readRows(list, (value) =>
    isRecord(value) && typeof value.username === 'string' && isCount(value.seq)
      ? { username: value.username, seq: value.seq }
      : undefined,
  )
  return reads.length === list.length ? reads : undefined
}

function readKeptReceipts(stored: unknown): GroupReceipts | undefined {
  if (!isRecord(stored) || !isCount(stored.through) || !Array.isArray(stored.members)) return undefined
  const members = readRows(stored.members, (value) => {
    const joinedAt = isRecord(value) ? finiteNumber(value.joinedAt) : undefined
    return isRecord(value) &&
      typeof value.username === 'string' &&
      isCount(value.seq) &&
      joinedAt !== undefined
      ? { username: value.username, seq: value.seq, joinedAt }
      : undefined
  })
  return members.length === stored.members.length ? { through: stored.through, members } : undefined
}

interface Parts {
  chats: Pick<Chats, 'isOfInterest' | 'noteOwnReading' | 'refreshSoon'>
  groupOf: (conv: string) => Pick<Group, 'snapshot' | 'subscribe'>
  news: Pick<News, 'isOpen' | 'miss' | 'on' | 'tellIfOpen'>
  signIn: Asker
  surroundings: Pick<Surroundings, 'clock' | 'keyValue'>
  threads: Pick<Threads, 'known'>
}

/** Who in a group has read how far. */
class ChatReads extends Store<{ receipts: GroupReceipts | undefined }> {
  #reads: Reads | undefined
  #asked = 0
  #shown = 0

  readonly news: LateList
  /** For news of which nobody knows what they are about. */
  readonly explainSoon: () => void

  constructor(
    readonly conv: string,
    private readonly parts: Parts,
  ) {
    const { signIn, surroundings } = parts
    super({ receipts: readKeptReceipts(readImAux(signIn.me, keyOf(conv), surroundings.keyValue)) })
    parts.groupOf(conv).subscribe(this.#show)
    this.news = new LateList(surroundings.clock, this.refreshGroupReads, () => this.#reads?.reads, fewLooksMs)
    this.explainSoon = calmly(surroundings.clock, this.#explain, changePauseMs)
  }

  /** Mostly somebody has read on, which costs little to find out. Else the group and the long list tell what it is. */
  #explain = async () => {
    const { chats, news } = this.parts
    const before = this.#reads?.reads
    await this.refreshGroupReads()
    const isRoutine = before !== undefined && before !== this.#reads?.reads
    chats.refreshSoon({ conv: this.conv, isRoutine })
    if (!isRoutine) news.tellIfOpen('group', this.conv, true)
    // What is new in a list that was late may be older than the event.
    if ((!isRoutine || this.news.isLate) && news.isOpen(this.conv)) this.news.expect()
  }

  refreshGroupReads = async () => {
    const { chats, news, signIn, threads } = this.parts
    const turn = ++this.#asked
    const through = threads.known(this.conv)?.lastServerSeq ?? 0
    const reply = await signIn.ask('GET', `/app/im/groups/${encodeURIComponent(this.conv)}/reads`)
    if (isUncertain(reply)) news.miss('reads', this.conv)
    // It may be dissolved: the list of chats knows.
    if (reply?.status === 403 || reply?.status === 404) chats.refreshSoon()
    const reads = readPositions(reply?.ok?.reads)
    if (!reads || turn < this.#shown) return
    this.#shown = turn
    const known = this.#reads?.reads
    this.#reads = { through, reads: known && sameJson(known, reads) ? known : reads }
    this.#show()
    const mine = reads.find(({ username }) => sameAccount(username, signIn.me))
    if (mine) chats.noteOwnReading(this.conv, mine.seq)
  }

  /** Only members count, and only for what was written since they came. */
  #show = () => {
    const { groupOf, signIn, surroundings } = this.parts
    const { info } = groupOf(this.conv).snapshot()
    if (!info || !this.#reads?.through) return
    const { reads, through } = this.#reads
    const receipts = { through, members: readReceiptMembers(info.members, reads, signIn.me) }
    if (sameJson(receipts, this.snapshot().receipts)) return
    this.change({ receipts })
    if (receipts.members.length <= mostKeptMembers)
      writeImAux(signIn.me, keyOf(this.conv), receipts, surroundings.keyValue)
  }
}

const keyOf = (conv: string) => `groupReceipts:${conv}` as const

/** Who in each group has read how far. */
export class GroupReads {
  readonly #groups: PerChat<ChatReads>

  constructor(parts: Parts) {
    this.#groups = new PerChat((conv) => new ChatReads(conv, parts))
    parts.news.on('reads', (conv, isEvent) => conv && isGroupChat(conv) && this.of(conv).news.hear(isEvent))
    parts.news.on(
      'groupChange',
      (conv) => conv && parts.chats.isOfInterest(conv) && this.of(conv).explainSoon(),
    )
  }

  of = (conv: string) => this.#groups.of(conv)
}

import { type Clock, systemClock } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { type Asker, signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { readImAux, writeImAux } from '#shared/im/auxStore.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { laterLooks } from '#shared/sync/late.ts'
import {
  mergeSubAccountList,
  parseSubAccountCapacity,
  parseSubAccountList,
  type SubAccount,
  type SubAccountCapacity,
} from './memberRecords.ts'
import { memberMaker, type NewMember } from './newMember.ts'

export interface SubAccountsView {
  /** Nothing until some are known. */
  rows?: readonly SubAccount[]
  total: number
  capacity?: SubAccountCapacity
  unverifiedCount?: number
  /** What the relay has searched for to find the rows. */
  query: string
  isLoadingMore: boolean
  /** Something is being changed. */
  isBusy: boolean
}

type Ctl = Pick<MultiNodeController, 'account' | 'httpAuth' | 'username'>

type Change =
  | { method: 'POST'; id?: undefined; body: NewMember }
  | { method: 'POST' | 'DELETE'; id: string; body?: object }

const pageSize = 50
const searchAfterMs = 300

function keptFirstPage(account: string): Partial<SubAccountsView> {
  const kept = readImAux(account, 'subAccounts')
  if (!isRecord(kept)) return {}
  const { subs, total, unverifiedCount } = parseSubAccountList(kept, { limit: pageSize, offset: 0 })
  return { rows: subs, total, ...(unverifiedCount !== undefined && { unverifiedCount }) }
}

/** The member accounts of the signed-in main account, as long as their page is open. */
export class SubAccounts extends Store<SubAccountsView> {
  readonly #signIn: Asker
  readonly #make
  /** Counts the loads: only the newest one's answer is taken. */
  #loads = 0
  #isLoading = false
  /** The day of the last load, whose figures are shown; empty when it failed. */
  #readOn = ''
  /** What is searched for, be it answered or not. */
  #wanted = ''
  /** The last load failed, as the user knows. */
  #isTroubled = false
  #cancelSearch = () => {}
  readonly #lookLater: () => void

  constructor(
    ctl: Ctl,
    /** Tells the user of a load that failed. */
    private readonly tell: (text: string) => void,
    private readonly clock: Clock = systemClock,
  ) {
    const signIn = signedInTo(ctl)
    super({ total: 0, query: '', isLoadingMore: false, isBusy: false, ...keptFirstPage(signIn.me) })
    this.#signIn = signIn
    this.#make = memberMaker(signIn)
    this.#lookLater = laterLooks(clock, () => void (this.isLeft || this.load()))
  }

  /** Drops whatever is under way. */
  leave = () => {
    this.#loads++
    this.#cancelSearch()
  }

  /** Reads the list until that has worked, and anew each day; else only whether it has changed. */
  look = async () => {
    // A change reads the list itself, to see what has become of it.
    if (this.snapshot().isBusy) return
    const isCurrent = this.#readOn === this.#today() && this.snapshot().query === this.#wanted
    await (isCurrent ? this.#poll() : this.load())
  }

  load = async (query = this.#wanted) => {
    this.#wanted = query
    const load = this.#begin()
    const reply = await this.#page(query, 0)
    if (load !== this.#loads || !reply) return
    this.#isLoading = false
    if (!reply.ok) {
      this.#readOn = ''
      if (!this.#isTroubled) this.tell(reply.error)
      this.#isTroubled = true
      return
    }
    this.#readOn = this.#today()
    this.#isTroubled = false
    const page = parseSubAccountList(reply.ok, { limit: pageSize, offset: 0 })
    const { subs, total, capacity, unverifiedCount } = page
    this.change({
      rows: mergeSubAccountList([], page),
      total,
      // Not every relay tells it here.
      ...(capacity && { capacity }),
      unverifiedCount,
      query,
    })
    if (query === '') writeImAux(this.#signIn.me, 'subAccounts', { subs, total, unverifiedCount })
  }

  /** Searches once the user has stopped typing. */
  search = (text: string) => {
    this.#cancelSearch()
    this.#cancelSearch = this.clock.after(searchAfterMs, () => void this.load(text.trim()))
  }

  loadMore = async () => {
    const { rows = [], total, query } = this.snapshot()
    if (this.#isLoading || rows.length === 0 || rows.length >= total) return
    const load = this.#begin()
    this.change({ isLoadingMore: true })
    const offset = rows.length
    const reply = await this.#page(query, offset)
    if (load !== this.#loads || !reply) return
    this.#isLoading = false
    this.change({ isLoadingMore: false })
    if (!reply.ok) return this.tell(reply.error)
    const page = parseSubAccountList(reply.ok, { limit: pageSize, offset })
    const { unverifiedCount } = page
    this.change({
      rows: mergeSubAccountList(rows, page),
      total: page.total,
      ...(unverifiedCount !== undefined && { unverifiedCount }),
    })
  }

  /** Changes one thing, and reads the list anew. One change runs at a time: the answer of another one is none. */
  act = async (change: Change) => {
    if (this.snapshot().isBusy) return
    this.change({ isBusy: true })
    const result = await this.#send(change).catch(
      (error: unknown): Answer => ({ error: errorMessage(error) }),
    )
    const isUnsure = isUncertain(result)
    // The trouble itself is told already.
    this.#isTroubled ||= isUnsure
    // Where nobody knows whether the relay has done it, the list tells.
    if (isUnsure) await this.load()
    this.change({ isBusy: false })
    if (!result || !this.#signIn.isCurrent()) return
    if (result.ok) {
      void this.load()
      this.#lookLater()
    }
    return isUnsure && this.#shows(change) ? { ok: {} } : result
  }

  /** The list that was just read has the member as they were to be, or no longer. A new password never shows. */
  #shows({ id, body }: Change) {
    const { rows = [], total } = this.snapshot()
    const member = rows.find((row) => row.id === id)
    if (body) return member !== undefined && sameJson({ ...member, ...body }, member)
    return this.#readOn !== '' && !member && rows.length >= total
  }

  async #send({ method, id, body }: Change): Promise<Answer | undefined> {
    if (id === undefined) return this.#make(body)
    const answer = await this.#signIn.ask(method, `/account/subs/${encodeURIComponent(id)}`, { body })
    return method === 'DELETE' && answer?.status === 404 ? { ok: {} } : answer
  }

  #today = () => new Date(this.clock.now()).toDateString()

  #begin() {
    this.#isLoading = true
    this.change({ isLoadingMore: false })
    return ++this.#loads
  }

  #page(query: string, offset: number) {
    const path = `/account/subs?q=${encodeURIComponent(query)}&limit=${pageSize}&offset=${offset}`
    return this.#signIn.ask('GET', path)
  }

  async #poll() {
    const load = this.#loads
    const reply = await this.#signIn.ask('GET', '/account/subs/capacity')
    const capacity = parseSubAccountCapacity(reply?.ok?.capacity)
    if (!capacity || load !== this.#loads) return
    const known = this.snapshot().capacity
    this.change({ capacity })
    if (known && known.used !== capacity.used) await this.load()
  }
}

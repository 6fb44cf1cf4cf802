import { type Clock, systemClock } from '#platform/clock.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import { accountRelayKey, accountRequest } from '#relay/http/requests.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isMissingRouteReply } from '#shared/missingRoute.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { Reload } from '#shared/sync/Reload.ts'
import { VisiblePolling } from '#shared/sync/VisiblePolling.ts'
import { type Delegation, isDelegationActive, normalizeDelegation } from './delegation.ts'
import type { DelegationLookup } from './delegationStatus.ts'

interface DelegationsView {
  /** The newest of the account. */
  rows: readonly Delegation[]
  /** Older ones that a card names, by their ids. */
  singles: ReadonlyMap<string, DelegationLookup>
  /** The last read failed: what is shown may be old. */
  isStale: boolean
  /** Nobody follows these any longer as soon as the relay agrees. */
  closing: ReadonlySet<string>
  /** The relay didn't. */
  notClosed: ReadonlySet<string>
}

export const noDelegations: DelegationsView = {
  rows: [],
  singles: new Map(),
  isStale: false,
  closing: new Set(),
  notClosed: new Set(),
}

const listed = 30
const timeoutMs = 15_000
const pollMs = 30_000
const hurriedPollMs = 5000
/** Computers tell of many runs at once. */
const gapMs = 3000
const singlesAtOnce = 6
const mostRounds = 4

type Ctl = Pick<
  MultiNodeController,
  'account' | 'httpAuth' | 'onLinkRestored' | 'onPrimaryChanged' | 'onRun' | 'username'
>

interface Surroundings {
  clock?: Clock
  isHidden?: () => boolean
  onSeen?: (listener: () => void) => () => void
}

/** What the account's sessions have handed to AI colleagues, followed as long as somebody looks. */
export class DelegationStore extends Store<DelegationsView> {
  readonly #clock: Clock
  readonly #reload = new Reload(() => this.#load())
  readonly #polling: VisiblePolling
  /** How many cards name a delegation. */
  readonly #wanted = new Map<string, number>()
  #hurried = 0
  #isReading = false
  #readAt = Number.NEGATIVE_INFINITY
  #cancelLook: (() => void) | undefined
  /** Whose delegations these are. */
  #owner = ''
  /** What was read before tracking ended counts for nothing. */
  #closed = 0

  constructor(
    private readonly ctl: Ctl,
    { clock = systemClock, isHidden, onSeen }: Surroundings = {},
  ) {
    super(noDelegations)
    this.#clock = clock
    const read = () => (this.#isFresh || this.#isReading ? undefined : this.#reload.refresh())
    this.#polling = new VisiblePolling(read, pollMs, { clock, isHidden, onSeen })
  }

  get #isFresh() {
    return this.#clock.now() - this.#readAt < gapMs
  }

  protected override whileHeard() {
    const { ctl } = this
    const stops = [
      ctl.onRun(this.#lookSoon),
      ctl.onLinkRestored(this.#lookSoon),
      ctl.onPrimaryChanged(() => {
        this.#checkOwner()
        void this.#reload.refresh()
      }),
      // Whoever begins to look is shown what is known first.
      this.#clock.after(0, () => this.#polling.start()),
    ]
    return () => {
      for (const stop of stops) stop()
      this.#cancelLook?.()
      this.#cancelLook = undefined
      this.#polling.stop()
    }
  }

  /** For a card that names a delegation; the answer ends it. */
  want(id: string) {
    this.#wanted.set(id, (this.#wanted.get(id) ?? 0) + 1)
    // A read under way takes it along.
    if (!this.#isReading && mergeDelegationLookup(this.snapshot(), id).state === 'loading')
      void this.#reload.refresh()
    return once(() => {
      const left = this.#wanted.get(id)! - 1
      if (left > 0) this.#wanted.set(id, left)
      else this.#wanted.delete(id)
    })
  }

  /** For somebody who watches them closely; the answer ends it. */
  hurry() {
    this.#hurried++
    this.#polling.setInterval(hurriedPollMs)
    if (!this.#isReading) void this.#reload.refresh()
    return once(() => {
      this.#hurried--
      if (this.#hurried === 0) this.#polling.setInterval(pollMs)
    })
  }

  /**
   * Ends waiting for a delegation, which neither takes it back nor stops the colleague. Nothing happens unless the
   * user agrees and it is still under way.
   */
  async closeTracking(id: string, isAgreed: () => Promise<boolean>) {
    if (this.snapshot().closing.has(id)) return
    const isSame = sameSignIn(this.ctl)
    const isOpen = () => this.snapshot().rows.some((row) => row.id === id && isDelegationActive(row))
    this.#mark('closing', id, true)
    this.#mark('notClosed', id, false)
    if ((await isAgreed()) && isSame() && isOpen()) {
      const record = await this.#close(id)
      if (isSame()) this.#closedWith(id, record)
    }
    this.#mark('closing', id, false)
  }

  #mark(kind: 'closing' | 'notClosed', id: string, isOn: boolean) {
    const marks = this.snapshot()[kind]
    if (marks.has(id) === isOn) return
    const others = [...marks].filter((other) => other !== id)
    this.change({ [kind]: new Set(isOn ? [...others, id] : others) })
  }

  async #close(id: string) {
    const path = `/app/delegations/${encodeURIComponent(id)}/close-tracking`
    const reply = await accountRequest(this.ctl, 'POST', path, {}, { timeoutMs })
    const record = reply.ok ? normalizeDelegation(reply.body.delegation) : undefined
    return record?.id === id && !isDelegationActive(record) ? record : undefined
  }

  #closedWith(id: string, record: Delegation | undefined) {
    if (!record) return this.#mark('notClosed', id, true)
    this.#closed++
    this.change({ rows: this.snapshot().rows.map((row) => (row.id === id ? record : row)) })
  }

  /** Not at every notice, yet after the last one. */
  #lookSoon = () => {
    if (this.#cancelLook) return
    const delay = Math.max(0, this.#readAt + gapMs - this.#clock.now())
    this.#cancelLook = this.#clock.after(delay, () => {
      this.#cancelLook = undefined
      void this.#reload.refresh()
    })
  }

  /** What another account or another relay has is none of this one's. */
  #checkOwner() {
    const owner = accountRelayKey(this.ctl)
    if (owner !== this.#owner) this.change(noDelegations)
    this.#owner = owner
  }

  async #load() {
    this.#isReading = true
    await this.#read()
    this.#isReading = false
    this.#readAt = this.#clock.now()
  }

  async #read() {
    const { ctl } = this
    if (!ctl.httpAuth()) return this.change({ isStale: true })
    this.#checkOwner()
    const isSame = sameSignIn(ctl)
    const closed = this.#closed
    const isWanted = () => isSame() && closed === this.#closed
    const reply = await accountRequest(ctl, 'GET', `/app/delegations?limit=${listed}`, undefined, {
      timeoutMs,
    })
    if (!isWanted()) return
    if (!reply.ok) return this.change({ isStale: true })
    const { delegations } = reply.body
    this.#take(Array.isArray(delegations) ? delegations.map(normalizeDelegation).filter(({ id }) => id) : [])
    await this.#fillSingles(isWanted)
  }

  #take(rows: readonly Delegation[]) {
    const { rows: before, singles } = this.snapshot()
    const ids = new Set(rows.map(({ id }) => id))
    // One that newer ones have pushed off the list is still known.
    const left = before.filter(({ id }) => this.#wanted.has(id) && !ids.has(id))
    const others = [...singles].filter(([id]) => !ids.has(id))
    this.change({
      rows: sameJson(before, rows) ? before : rows,
      isStale: false,
      ...((left.length > 0 || others.length < singles.size) && {
        singles: new Map([
          ...others,
          ...left.map((record) => [record.id, { state: 'found', record }] as const),
        ]),
      }),
    })
  }

  /** Asks for what cards name and the list doesn't have, until its end is known. */
  async #fillSingles(isWanted: () => boolean) {
    const tried = new Set<string>()
    for (let round = 0; round < mostRounds; round++) {
      const ids = [...this.#wanted.keys()].filter((id) => !tried.has(id) && this.#isOpen(id))
      const asked = ids.slice(0, singlesAtOnce)
      if (asked.length === 0) return
      for (const id of asked) tried.add(id)
      const found = await Promise.all(asked.map(async (id) => [id, await this.#lookUp(id)] as const))
      if (!isWanted()) return
      const { singles } = this.snapshot()
      if (found.some(([id, lookup]) => !sameJson(singles.get(id), lookup)))
        this.change({ singles: new Map([...singles, ...found]) })
    }
  }

  #isOpen(id: string) {
    const { rows, singles } = this.snapshot()
    const known = singles.get(id)
    const isSettled =
      known?.state === 'found' ? !isDelegationActive(known.record) : known?.state === 'missing'
    return !isSettled && !rows.some((row) => row.id === id)
  }

  async #lookUp(id: string): Promise<DelegationLookup> {
    const path = `/app/delegations/${encodeURIComponent(id)}`
    const reply = await accountRequest(this.ctl, 'GET', path, undefined, { timeoutMs })
    if (reply.ok) {
      const { delegation } = reply.body
      const record = isRecord(delegation) && normalizeDelegation(delegation)
      return record && record.id === id ? { state: 'found', record } : { state: 'error' }
    }
    const isGone = reply.status === 404 && !isMissingRouteReply(404, reply.body)
    return { state: isGone ? 'missing' : 'error' }
  }
}

/** What is known of one delegation. */
export function mergeDelegationLookup(view: DelegationsView, id: string): DelegationLookup {
  const { rows, singles, isStale } = view
  if (!id) return { state: 'loading' }
  const record = rows.find((row) => row.id === id)
  const known: DelegationLookup | undefined = record ? { state: 'found', record } : singles.get(id)
  if (known?.state === 'found') return { ...known, stale: isStale }
  return known?.state === 'missing' ? known : { state: isStale || known ? 'error' : 'loading' }
}

function once(action: () => void) {
  let isDone = false
  return () => {
    if (!isDone) action()
    isDone = true
  }
}

/** Those of whoever is signed in. */
export const delegationStoreFor = perSignIn((ctl: Ctl) => new DelegationStore(ctl))

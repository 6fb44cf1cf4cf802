import { fetchAhead } from '#platform/builtModules.ts'
import { inTime, systemClock } from '#platform/clock.ts'
import { isPageOutdated } from '#platform/isPageOutdated.ts'
import { type Network, network as phoneNetwork } from '#platform/network.ts'
import { Store } from './Store.ts'

interface View<Value> {
  value?: Value
  /** It didn't arrive. */
  isMissing: boolean
  /** The server may have it no more, but has a newer app. */
  isOutdated: boolean
  /** The user has asked for it again. */
  isRetrying: boolean
}

const patienceMs = 3000

/** Something heavy that is fetched when somebody first needs it, or ahead; if it fails, again with the network. */
export class FetchedOnce<Value> extends Store<View<Value>> {
  #fetching: Promise<void> | undefined

  constructor(
    private readonly load: () => Promise<Value>,
    private readonly network: Pick<Network, 'onChange'> = phoneNetwork,
  ) {
    super({ isMissing: false, isOutdated: false, isRetrying: false })
  }

  /** Fetches it unless it is there or on its way. */
  prepare = (): Promise<void> => {
    this.#fetching ??= this.load().then(
      (value) => this.change({ value, isMissing: false }),
      async () => {
        this.#fetching = undefined
        const isOutdated = await inTime(systemClock, patienceMs, isPageOutdated(), false).catch(() => false)
        // Another try may have begun meanwhile.
        if (!this.#fetching) this.change({ isMissing: true, isOutdated })
      },
    )
    return this.#fetching
  }

  /** Fetches it before anybody needs it; whoever does meanwhile doesn't wait for this. */
  prepareAhead = async () => {
    if (this.#fetching) return this.#fetching
    const isThere = await fetchAhead(this.load).then(
      () => true,
      () => false,
    )
    if (isThere) await this.prepare()
  }

  retry = async () => {
    this.change({ isRetrying: true })
    await this.prepare()
    this.change({ isRetrying: false })
  }

  protected override whileHeard = () => this.network.onChange(() => void this.prepare())
}

/** A `FetchedOnce` for whoever only wants the thing itself: each component that begins to look tries once more. */
export function onFirstUse<Value>(load: () => Promise<Value>) {
  const fetched = new FetchedOnce(load)
  return {
    prepare: fetched.prepare,
    snapshot: () => fetched.snapshot().value,
    subscribe(listener: () => void) {
      void fetched.prepare()
      return fetched.subscribe(listener)
    },
  }
}

import { fetchAhead } from '#platform/builtModules.ts'
import { type Network, network as phoneNetwork } from '#platform/network.ts'
import { Store } from './Store.ts'

interface View<Value> {
  value?: Value
  /** It didn't arrive. */
  isMissing: boolean
  /** The user has asked for it again. */
  isRetrying: boolean
}

/** Something heavy that is fetched when somebody first needs it, or ahead; if it fails, again with the network. */
export class FetchedOnce<Value> extends Store<View<Value>> {
  #fetching: Promise<void> | undefined

  constructor(
    private readonly load: () => Promise<Value>,
    private readonly network: Pick<Network, 'onChange'> = phoneNetwork,
  ) {
    super({ isMissing: false, isRetrying: false })
  }

  /** Fetches it unless it is there or on its way. */
  prepare = (): Promise<void> => {
    this.#fetching ??= this.load().then(
      (value) => this.change({ value, isMissing: false }),
      () => {
        this.#fetching = undefined
        this.change({ isMissing: true })
      },
    )
    return this.#fetching
  }

  /** The same before anybody needs it; whoever does meanwhile doesn't wait for this. */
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

/** The same for whoever only wants the thing itself: each component that begins to look tries once more. */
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

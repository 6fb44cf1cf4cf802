interface Entry {
  loading: Promise<string>
  url?: string
}

/**
 * Object URLs of files by their ids. Whoever asks for the same file shares one load, a failed one is forgotten, and
 * of too many the one that was used longest ago is given back.
 */
export class FileUrls {
  /** The one used longest ago first. */
  readonly #entries = new Map<string, Entry>()

  constructor(private readonly most: number) {}

  /** The address of a file that is there already. */
  known = (id: string) => this.#entries.get(id)?.url

  has = (id: string) => this.#entries.has(id)

  load(id: string, make: () => Promise<string>): Promise<string> {
    const entry = this.#entries.get(id)
    if (!entry) return this.remember(id, make())
    this.#entries.delete(id)
    this.#entries.set(id, entry)
    return entry.loading
  }

  /** Takes over an address that somebody else has made or is making. */
  remember(id: string, loading: Promise<string>): Promise<string> {
    const entry: Entry = { loading }
    const former = this.#entries.get(id)
    this.#entries.delete(id)
    this.#entries.set(id, entry)
    loading.then(
      (url) => {
        entry.url = url
      },
      () => {
        if (this.#entries.get(id) === entry) this.#entries.delete(id)
      },
    )
    if (former) this.#giveBack(former)
    if (this.#entries.size > this.most) this.drop(this.#entries.keys().next().value!)
    return loading
  }

  clear() {
    for (const id of [...this.#entries.keys()]) this.drop(id)
  }

  /** Gives an address back before its time. */
  drop(id: string) {
    const entry = this.#entries.get(id)
    this.#entries.delete(id)
    if (entry) this.#giveBack(entry)
  }

  /** A picture that was sent is known under the phone's id and the relay's: one address, two entries. */
  #giveBack({ loading }: Entry) {
    const isStillUsed = (url: string) =>
      [...this.#entries.values()].some((entry) => entry.url === url || entry.loading === loading)
    loading.then(
      (url) => isStillUsed(url) || URL.revokeObjectURL(url),
      () => {},
    )
  }
}

/** Never reached: the browser's response cache names what it keeps by addresses. */
const origin = 'https://kept.invalid'

/** Bytes that the browser keeps, by paths. Where it keeps none, nothing is found and nothing fails. */
export class ResponseShelf {
  #opened: Promise<Cache | undefined> | undefined

  constructor(
    private readonly name: string,
    private readonly storage: Pick<CacheStorage, 'open' | 'delete'> | undefined = globalThis.caches,
    private readonly onOpen?: () => void,
  ) {}

  #open() {
    if (!this.#opened) {
      this.#opened = Promise.resolve(this.storage?.open(this.name)).catch(() => undefined)
      this.onOpen?.()
    }
    return this.#opened
  }

  async get(path: string): Promise<Response | undefined> {
    try {
      return await (await this.#open())?.match(origin + path)
    } catch {
      return undefined
    }
  }

  /** Fails when the browser has no room. */
  async put(path: string, bytes: Blob, headers: Record<string, string>) {
    // The slice has no type of its own: what a file is, its reader decides.
    const response = new Response(bytes.slice(), {
      headers: { ...headers, 'content-length': String(bytes.size) },
    })
    await (await this.#open())?.put(origin + path, response)
  }

  async remove(paths: readonly string[]) {
    const cache = await this.#open()
    await Promise.all(paths.map((path) => cache?.delete(origin + path).catch(() => false)))
  }

  /** All paths, or undefined when they can't be told. */
  async paths(): Promise<Set<string> | undefined> {
    try {
      const requests = await (await this.#open())?.keys()
      return requests && new Set(requests.map(({ url }) => url.slice(origin.length)))
    } catch {
      return undefined
    }
  }

  async clear() {
    this.#opened = undefined
    await this.storage?.delete(this.name).catch(() => false)
  }
}

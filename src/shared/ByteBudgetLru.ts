interface Limits<Value> {
  sizeOf: (value: Value) => number
  /** Entries of one bucket don't push out those of another; without it there is one. */
  bucketOf?: (key: string) => string
  budgetBytes: number
  /** For what has to be given back, such as an object URL. Told of every value that leaves. */
  onRemove?: (value: Value) => void
}

interface Entry<Value> {
  value: Value
  size: number
}

/** Keeps what was used last within a number of bytes. The newest entry stays, whatever its size. */
export class ByteBudgetLru<Value> {
  readonly #entries = new Map<string, Entry<Value>>()

  constructor(private readonly limits: Limits<Value>) {}

  get size() {
    return this.#entries.size
  }

  keys = () => [...this.#entries.keys()]
  has = (key: string) => this.#entries.has(key)
  peek = (key: string) => this.#entries.get(key)?.value

  get(key: string): Value | undefined {
    const entry = this.#entries.get(key)
    if (!entry) return undefined
    this.#entries.delete(key)
    this.#entries.set(key, entry)
    return entry.value
  }

  set(key: string, value: Value) {
    if (this.peek(key) !== value) this.delete(key)
    this.#entries.delete(key)
    this.#entries.set(key, { value, size: Math.max(0, this.limits.sizeOf(value)) })
    const bucket = this.#bucketOf(key)
    let bytes = this.bucketBytes(bucket)
    for (const [other, { size }] of [...this.#entries]) {
      if (bytes <= this.limits.budgetBytes || other === key) return
      if (this.#bucketOf(other) !== bucket) continue
      this.delete(other)
      bytes -= size
    }
  }

  delete(key: string): boolean {
    const entry = this.#entries.get(key)
    if (!entry) return false
    this.#entries.delete(key)
    this.limits.onRemove?.(entry.value)
    return true
  }

  clear() {
    for (const key of this.keys()) this.delete(key)
  }

  bucketBytes(bucket: string) {
    let bytes = 0
    for (const [key, { size }] of this.#entries) if (this.#bucketOf(key) === bucket) bytes += size
    return bytes
  }

  #bucketOf = (key: string) => this.limits.bucketOf?.(key) ?? ''
}

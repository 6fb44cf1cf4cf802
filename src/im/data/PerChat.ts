/** Something for each chat, made when it is first asked for and kept as long as the sign-in. */
export class PerChat<Value> {
  readonly #values = new Map<string, Value>()

  constructor(private readonly create: (conv: string) => Value) {}

  of = (conv: string): Value => {
    const known = this.#values.get(conv)
    if (known !== undefined) return known
    const value = this.create(conv)
    this.#values.set(conv, value)
    return value
  }

  /** What a chat has, if it was asked for already. */
  known = (conv: string) => this.#values.get(conv)

  all = () => [...this.#values.values()]
}

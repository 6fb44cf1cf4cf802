/** Keeps the results that were worked out last, so that what is drawn again needn't be worked out again. */
export class Recent<Result> {
  readonly #results = new Map<string, Result>()

  constructor(private readonly most: number) {}

  get = (key: string) => this.#results.get(key)

  set(key: string, result: Result): Result {
    this.#results.set(key, result)
    if (this.#results.size > this.most) this.#results.delete(this.#results.keys().next().value!)
    return result
  }
}

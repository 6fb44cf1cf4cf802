/** State that each area keeps for itself, made when it is first asked for. */
export class Areas {
  readonly #states = new Map<string, unknown>()

  area = <State>(key: string, create: () => State): State => {
    if (!this.#states.has(key)) this.#states.set(key, create())
    return this.#states.get(key) as State
  }
}

import { defaultScopeKey, type ScopeLink } from './modelScopes.ts'
import type { SessionModelValue } from './SessionModelStore.ts'

interface PendingDefault {
  value: SessionModelValue
  operation: Promise<void>
}

/** The model that each host gives to new sessions and colleagues. */
export class DefaultModels {
  readonly #hostDefaultModels = new Map<string, SessionModelValue>()
  readonly #defaultModelGenerations = new Map<string, number>()
  readonly #pendingDefaultModels = new Map<string, PendingDefault>()

  constructor(
    private readonly link: ScopeLink,
    private readonly changed: () => void,
  ) {}

  keyOf = (host: string) => defaultScopeKey(this.link, host)

  /** A default that is being saved counts already. */
  get = (key: string) => this.#pendingDefaultModels.get(key)?.value ?? this.#hostDefaultModels.get(key)

  /** Moves with every change: what a host was asked for before is out of date. */
  generation = (key: string) => this.#defaultModelGenerations.get(key) ?? 0

  pendingSave = (key: string) => this.#pendingDefaultModels.get(key)?.operation

  /** Notes that the default is changing. */
  outdate(key: string) {
    this.#defaultModelGenerations.set(key, this.generation(key) + 1)
  }

  /** Takes the default from an answer of the host, which must be younger than the last change. */
  read(key: string, value: SessionModelValue, generation: number) {
    if (generation === this.generation(key)) this.#hostDefaultModels.set(key, value)
  }

  set(key: string, value: SessionModelValue) {
    this.#hostDefaultModels.set(key, value)
    this.outdate(key)
  }

  /** Shows the default while it is being saved. */
  saving(key: string, value: SessionModelValue, operation: Promise<void>) {
    const pending = { value, operation }
    this.#pendingDefaultModels.set(key, pending)
    this.changed()
    const settled = () => {
      if (this.#pendingDefaultModels.get(key) === pending) this.#pendingDefaultModels.delete(key)
      this.changed()
    }
    operation.then(settled, settled)
  }

  /** Settles when no default of that host is being saved; fails with the save that it waited for. */
  async waitForDefaultModelSave(host: string) {
    const key = this.keyOf(host)
    for (let save = this.pendingSave(key); save; save = this.pendingSave(key)) await save
  }
}

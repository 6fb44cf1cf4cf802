import { EtagListStore } from '#shared/sync/etagList.ts'
import type { ControllerLink } from '../link.ts'

type TaskLink = Pick<ControllerLink, 'accountName' | 'command' | 'targetHost'>

/** The background tasks of each computer, of which only changes are fetched. */
export class TaskLists {
  readonly #stores = new Map<string, EtagListStore>()
  readonly #flights = new Map<string, Promise<readonly object[] | null>>()

  constructor(private readonly link: TaskLink) {}

  /** The tasks of a computer, the selected one unless it is named, or null when they can't be had. */
  async tasksList(named?: string): Promise<readonly object[] | null> {
    let host: string
    try {
      host = named ?? this.link.targetHost()
    } catch {
      return null
    }
    const key = `${this.link.accountName()}|${host}`
    const running = this.#flights.get(key)
    if (running) return running
    const flight = this.#fetch(key, host).catch(() => null)
    this.#flights.set(key, flight)
    const rows = await flight
    if (this.#flights.get(key) === flight) this.#flights.delete(key)
    return rows
  }

  async #fetch(key: string, host: string) {
    const store = this.#stores.get(key) ?? new EtagListStore()
    this.#stores.set(key, store)
    for (let attempt = 0; attempt < 2; attempt++) {
      const rows = store.apply(await this.link.command('tasks.list', store.request(), undefined, host))
      if (rows) return rows
      store.reset()
    }
    return null
  }
}

import type { IDBPDatabase } from 'idb'
import { lazyDatabase } from './database.ts'

/** Values by key in a database of their own, for copies that can be had again: a failure reads as nothing kept. */
export class ValueStore<Value> {
  readonly #open: () => Promise<IDBPDatabase>

  constructor(
    databaseName: string,
    private readonly storeName: string,
    private readonly read: (value: unknown) => Value | undefined,
  ) {
    this.#open = lazyDatabase<unknown>(databaseName, 1, (database) => {
      if (!database.objectStoreNames.contains(storeName)) database.createObjectStore(storeName)
    })
  }

  get = (key: string) => this.#attempt(async (database) => this.read(await database.get(this.storeName, key)))

  /** All at once, in the order of the keys. */
  async getAll(keys: readonly string[]): Promise<(Value | undefined)[]> {
    const found = await this.#attempt(async (database) => {
      const { store } = database.transaction(this.storeName)
      return Promise.all(keys.map(async (key) => this.read(await store.get(key))))
    })
    return found ?? keys.map(() => undefined)
  }

  set = (key: string, value: Value) =>
    this.#attempt(async (database) => void (await database.put(this.storeName, value, key)))

  delete = (key: string) => this.#attempt((database) => database.delete(this.storeName, key))

  /** All whose keys begin so. */
  deleteAll = (prefix: string) =>
    this.#attempt((database) => database.delete(this.storeName, IDBKeyRange.bound(prefix, `${prefix}\uffff`)))

  keys = async () =>
    ((await this.#attempt((database) => database.getAllKeys(this.storeName))) ?? []).map(String)

  clear = () => this.#attempt((database) => database.clear(this.storeName))

  async #attempt<Result>(action: (database: IDBPDatabase) => Promise<Result>) {
    try {
      return await action(await this.#open())
    } catch {
      return undefined
    }
  }
}

/*
 * Keeps one list of rows per account in a persistent store and sets up two such caches, for
 * colleagues and for their groups. Reads, writes and clearings run one after another, while a
 * shared count of clearings lets work that was asked for before a clearing notice it and give up.
 */
import { ValueStore } from '#platform/ValueStore.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { isRecord } from '#shared/records.ts'
import type { AiColleague, ColleagueGroup } from './colleague.ts'

/** One list for each account, kept over restarts. */
export class KeptLists<Row> {
  readonly #inTurn = oneAfterAnother()
  #clearings = 0

  constructor(
    private readonly store: ValueStore<Row[]>,
    private readonly mostCharacters: number,
  ) {}

  async read(account: string): Promise<Row[] | undefined> {
    if (!account) return undefined
    const before = this.#clearings
    const list = await this.#inTurn(() => this.store.get(account))
    return this.#clearings === before ? list : undefined
  }

  /** A list that has grown too long isn't kept, nor is the one before it. */
  async write(account: string, list: readonly Row[]) {
    if (!account) return
    const before = this.#clearings
    // Turned into text before waiting, so later changes to the caller's list can't slip in.
    const json = JSON.stringify(list)
    await this.#inTurn(async () => {
      if (this.#clearings !== before) return
      if (json.length <= this.mostCharacters) await this.store.set(account, JSON.parse(json) as Row[])
      else await this.store.delete(account)
    })
  }

  clear = () => {
    // Raised at once, not in turn, so that writes still waiting skip themselves and pending reads
    // answer undefined.
    this.#clearings++
    return this.#inTurn(() => this.store.clear())
  }
}

/**
 * One row without the required texts rejects the whole list.
 */
const listOfRowsWith =
  <Row>(...fields: (keyof Row & string)[]) =>
  (value: unknown) =>
    Array.isArray(value) &&
    value.every((row) => isRecord(row) && fields.every((field) => typeof row[field] === 'string'))
      ? (value as Row[])
      : undefined

export const colleagueRosterCache = new KeptLists(
  new ValueStore('tovra-colleague-roster', 'rosters', listOfRowsWith<AiColleague>('id', 'name', 'sessionId')),
  8_000_000,
)

export const colleagueGroupCache = new KeptLists(
  new ValueStore('tovra-colleague-groups', 'groups', listOfRowsWith<ColleagueGroup>('id', 'name')),
  1_000_000,
)

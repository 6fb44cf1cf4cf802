import { tr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { Asker, LateController } from '#relay/http/SignedIn.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { finiteNumber, idOf, isRecord, readRows } from '#shared/records.ts'
import { LostAnswer } from '#shared/sync/LostAnswer.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import type { TableGrid } from './detectPastedTable.ts'

interface Destination {
  /** Without one the relay names the table. */
  title?: string
  /** The group that gets it. */
  conv?: string
}

interface Table {
  id: string
  title: string
  rows: number
}

type ImportedTable = { title: string; rows: number; error?: undefined } | { error: string }

/** Makes tables in the cloud, and no second one when the same is pasted again after a failure. */
class TableImports {
  readonly #inTurn = oneAfterAnother()
  readonly #sending = new LostAnswer<{ paste: string; earlier: readonly string[] }>({
    find: async ({ earlier }) => {
      await this.#look()
      return this.#importedSince(earlier).map(({ id }) => id)
    },
  })
  /** The user's own ones, as last read. */
  #tables: readonly Table[] = []
  /** Made of this paste, but its group hasn't got it yet. */
  #unattached: { paste: string; table: Table } | undefined

  constructor(private readonly signIn: Asker) {}

  add = (grid: TableGrid, destination: Destination): Promise<ImportedTable> =>
    this.#inTurn(() =>
      this.#import(grid, destination).then(
        ({ title, rows }) => ({ title, rows }),
        (error) => ({ error: errorMessage(error) }),
      ),
    )

  async #import(grid: TableGrid, { title, conv }: Destination) {
    const paste = JSON.stringify([title, grid])
    const known = this.#unattached?.paste === paste ? this.#unattached.table : undefined
    const table = known ?? (await this.#make(paste, { title, rows: grid }))
    this.#unattached = undefined
    if (!conv) return table
    const path = `/app/tables/${encodeURIComponent(table.id)}/groups`
    const attached = await this.signIn.ask('POST', path, { as: 'oa', body: { conv, attach: true } })
    if (attached?.ok) return table
    // One that was deleted meanwhile is made anew the next time.
    if (attached?.status !== 404) this.#unattached = { paste, table }
    throw new Error(attached && tr('表格已建但挂群失败:') + attached.error)
  }

  async #make(paste: string, body: object): Promise<Table> {
    const arrived = await this.#sending.arrived()
    if (arrived?.paste === paste) return this.#importedSince(arrived.earlier)[0]!
    await this.#look()
    const earlier = this.#tables.map(({ id }) => id)
    const answer = await this.#sending.send({ what: { paste, earlier }, earlier }, () =>
      this.signIn.ask('POST', '/app/tables/import-grid', { as: 'oa', body }),
    )
    if (!answer?.ok) throw new Error(answer?.error)
    const table = readTable(answer.ok) ?? this.#importedSince(earlier)[0]
    if (!table) throw new Error(tr('加载失败'))
    return table
  }

  async #look() {
    const answer = await this.signIn.ask('GET', '/app/tables', { as: 'oa' })
    if (!answer?.ok) throw new Error(answer?.error)
    this.#tables = readRows(answer.ok.mine, readTable)
  }

  /** Those that are begun by hand have no title. */
  #importedSince = (earlier: readonly string[]) =>
    this.#tables.filter(({ id, title }) => title && !earlier.includes(id))
}

function readTable(value: unknown): Table | undefined {
  const { id, rows, title } = isRecord(value) ? value : {}
  const known = idOf(id)
  return known ? { id: known, title: givenName(title) ?? '', rows: finiteNumber(rows) ?? 0 } : undefined
}

const importsOf = perSignIn((_: LateController, _account, signIn) => new TableImports(signIn))

/** Makes a table in the cloud of it, which the whole group can edit. */
export const importTableToGroup = (ctl: LateController, grid: TableGrid, destination: Destination = {}) =>
  importsOf(ctl).add(grid, destination)

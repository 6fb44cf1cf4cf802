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
    find: async () => (await this.#named()).map(({ id }) => id),
  })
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
    if (!conv) return table
    this.#unattached = { paste, table }
    const path = `/app/tables/${encodeURIComponent(table.id)}/groups`
    const attached = await this.signIn.ask('POST', path, { as: 'oa', body: { conv, attach: true } })
    // One that was deleted meanwhile is made anew the next time.
    if (attached?.ok || attached?.status === 404) this.#unattached = undefined
    if (!attached?.ok) throw new Error(tr('表格已建但挂群失败:') + (attached?.error ?? ''))
    return table
  }

  async #make(paste: string, body: object): Promise<Table> {
    const arrived = await this.#sending.arrived()
    if (arrived?.paste === paste) return this.#newSince(arrived.earlier)
    const earlier = (await this.#named()).map(({ id }) => id)
    const answer = await this.#sending.send({ what: { paste, earlier }, earlier }, () =>
      this.signIn.ask('POST', '/app/tables/import-grid', { as: 'oa', body }),
    )
    if (!answer?.ok) throw new Error(answer?.error)
    return readTable(answer.ok) ?? this.#newSince(earlier)
  }

  async #newSince(earlier: readonly string[]) {
    const table = (await this.#named()).find(({ id }) => !earlier.includes(id))
    if (!table) throw new Error(tr('加载失败'))
    return table
  }

  /** The user's own tables with a name, which those that are begun by hand don't have. */
  async #named() {
    const answer = await this.signIn.ask('GET', '/app/tables', { as: 'oa' })
    if (!answer?.ok) throw new Error(answer?.error)
    return readRows(answer.ok.mine, readTable).filter(({ title }) => title)
  }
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

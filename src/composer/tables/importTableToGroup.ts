import { tr } from '#i18n/locale.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { errorMessage } from '#relay/errors.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { Asker, LateController } from '#relay/http/SignedIn.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { parseJson } from '#shared/json.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { digestOf } from '#shared/RequestKeys.ts'
import { filledText, finiteNumber, idOf, isRecord, readRows } from '#shared/records.ts'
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

/** A paste that was sent, and isn't known to have come to its end. */
interface BegunImport {
  /** Tells it from other pastes. */
  paste: string
  /** The ids of the user's own tables before it. */
  earlier: readonly string[]
}

const keyOf = (account: string) => `tovra.pastedTable.${JSON.stringify([account])}`

/** Makes tables in the cloud, and no second one when the same is pasted again after a failure. */
class TableImports {
  readonly #inTurn = oneAfterAnother()
  #begun: BegunImport | undefined

  constructor(
    private readonly signIn: Asker,
    private readonly storage: KeyValueStore,
  ) {
    this.#begun = readBegun(parseJson(storage.get(keyOf(signIn.me)) ?? ''))
  }

  add = (grid: TableGrid, destination: Destination): Promise<ImportedTable> =>
    this.#inTurn(() =>
      this.#import(grid, destination).then(
        ({ title, rows }) => ({ title, rows }),
        (error) => ({ error: errorMessage(error) }),
      ),
    )

  async #import(grid: TableGrid, { title, conv }: Destination) {
    const paste = await digestOf([title, grid])
    const known = this.#begun?.paste === paste ? await this.#find(this.#begun.earlier, grid) : undefined
    const table = known ?? (await this.#make(paste, grid, title))
    if (conv) {
      const path = `/app/tables/${encodeURIComponent(table.id)}/groups`
      const attach = () => this.#ask('POST', path, { conv, attach: true })
      const answer = await attach()
      // It may have been done; the same again changes nothing.
      const attached = isUncertain(answer) ? await attach() : answer
      if (!attached?.ok) throw new Error(attached && tr('表格已建但挂群失败:') + attached.error)
    }
    this.#keep(undefined)
    return table
  }

  async #make(paste: string, grid: TableGrid, title: string | undefined): Promise<Table> {
    const earlier = (await this.#list()).map(({ id }) => id)
    this.#keep({ paste, earlier })
    const answer = await this.#ask('POST', '/app/tables/import-grid', { title, rows: grid })
    if (!answer) throw new Error()
    if (!answer.ok && !isUncertain(answer)) {
      this.#keep(undefined)
      throw new Error(answer.error)
    }
    const made = readTable(answer.ok) ?? (await this.#find(earlier, grid).catch(() => undefined))
    if (!made) throw new Error(answer.error ?? tr('加载失败'))
    return made
  }

  /** What has come of a paste: a table since then in which its head stands. */
  async #find(earlier: readonly string[], grid: TableGrid): Promise<Table | undefined> {
    const head = grid.map((row) => row.filter(Boolean)).find((row) => row.length > 0) ?? []
    for (const table of await this.#list()) {
      if (earlier.includes(table.id)) continue
      const answer = await this.#ask('GET', `/app/tables/${encodeURIComponent(table.id)}`)
      if (answer?.status === 404) continue
      if (!answer?.ok) throw new Error(answer?.error)
      const content = JSON.stringify(answer.ok)
      if (head.every((cell) => content.includes(JSON.stringify(cell)))) return table
    }
  }

  async #list() {
    const answer = await this.#ask('GET', '/app/tables')
    if (!answer?.ok) throw new Error(answer?.error)
    return readRows(answer.ok.mine, readTable)
  }

  #ask = (method: string, path: string, body?: object) => this.signIn.ask(method, path, { as: 'oa', body })

  /** Also over a new start of the app. */
  #keep(begun: BegunImport | undefined) {
    this.#begun = begun
    if (begun) this.storage.set(keyOf(this.signIn.me), JSON.stringify(begun))
    else this.storage.remove(keyOf(this.signIn.me))
  }
}

function readTable(value: unknown): Table | undefined {
  const { id, rows, title } = isRecord(value) ? value : {}
  const known = idOf(id)
  return known ? { id: known, title: givenName(title) ?? '', rows: finiteNumber(rows) ?? 0 } : undefined
}

function readBegun(value: unknown): BegunImport | undefined {
  const { earlier, paste } = isRecord(value) ? value : {}
  return typeof paste === 'string' ? { paste, earlier: readRows(earlier, filledText) } : undefined
}

const importsOf = perSignIn((_: LateController, _account, signIn) => new TableImports(signIn, keyValue))

/** Makes a table in the cloud of it, which the whole group can edit. */
export const importTableToGroup = (ctl: LateController, grid: TableGrid, destination: Destination = {}) =>
  importsOf(ctl).add(grid, destination)

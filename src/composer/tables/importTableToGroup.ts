import { tr } from '#i18n/locale.ts'
import { oaRequest } from '#relay/http/requests.ts'
import type { HttpAuth } from '#relay/link.ts'
import { isRecord } from '#shared/records.ts'
import type { TableGrid } from './detectPastedTable.ts'

interface SignedIn {
  httpAuth(): HttpAuth | null
}

interface Destination {
  /** Without one the relay names the table. */
  title?: string
  /** The group that gets it. */
  conv?: string
}

export type ImportedTable = { title: string; rows: number; error?: undefined } | { error: string }

/** Makes a table in the cloud of it, which the whole group can edit. */
export async function importTableToGroup(
  ctl: SignedIn,
  grid: TableGrid,
  { title, conv }: Destination = {},
): Promise<ImportedTable> {
  const made = await oaRequest(ctl, 'POST', '/app/tables/import-grid', { title, rows: grid })
  if (made.error !== undefined) return { error: made.error }
  const table = isRecord(made.ok) ? made.ok : {}
  if (conv) {
    const path = `/app/tables/${encodeURIComponent(String(table.id))}/groups`
    const { error } = await oaRequest(ctl, 'POST', path, { conv, attach: true })
    if (error !== undefined) return { error: tr('表格已建但挂群失败:') + error }
  }
  return { title: String(table.title ?? ''), rows: Number(table.rows) || 0 }
}

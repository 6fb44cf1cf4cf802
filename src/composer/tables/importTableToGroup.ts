import { tr } from '#i18n/locale.ts'
import { type LateController, signedInTo } from '#relay/http/SignedIn.ts'
import type { TableGrid } from './detectPastedTable.ts'

interface Destination {
  /** Without one the relay names the table. */
  title?: string
  /** The group that gets it. */
  conv?: string
}

type ImportedTable = { title: string; rows: number; error?: undefined } | { error: string }

/** Makes a table in the cloud of it, which the whole group can edit. */
export async function importTableToGroup(
  ctl: LateController,
  grid: TableGrid,
  { title, conv }: Destination = {},
): Promise<ImportedTable> {
  const { ask } = signedInTo(ctl)
  const made = await ask('POST', '/app/tables/import-grid', { as: 'oa', body: { title, rows: grid } })
  if (!made?.ok) return { error: made?.error ?? '' }
  const table = made.ok
  if (conv) {
    const path = `/app/tables/${encodeURIComponent(String(table.id))}/groups`
    const attached = await ask('POST', path, { as: 'oa', body: { conv, attach: true } })
    if (!attached?.ok) return { error: tr('表格已建但挂群失败:') + (attached?.error ?? '') }
  }
  return { title: String(table.title ?? ''), rows: Number(table.rows) || 0 }
}

/*
 * Joins the shared cloud item routes, fitted out with the reader, content and operations of
 * tables, with one more route that turns a grid of texts into a new table under the caller's
 * account.
 */
import { Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { anyText, listOf, object, optional, text } from '../../core/shape.ts'
import { cloudEndpoints } from './cloudEndpoints.ts'
import { carryOutTableOp, tableOp } from './tableOps.ts'
import { emptyTable, gridTable, tableContent, tablesOf } from './tables.ts'

export const tableEndpoints: Endpoints = {
  ...cloudEndpoints({
    path: '/app/tables',
    itemsOf: tablesOf,
    empty: emptyTable,
    unknown: '表不存在',
    inGroups: 'groupTables',
    content: tableContent,
    op: tableOp,
    carryOut: carryOutTableOp,
    place: object({ cell: object({ row: text, col: text }) }),
  }),

  /** The first row names the columns. */
  'POST /app/tables/import-grid': signedIn(
    { body: object({ title: optional(anyText), rows: listOf(listOf(anyText)) }) },
    ({ account, body: { title, rows }, say, world }) => {
      // A grid with nothing but a header passes and gives columns without rows. The answer counts
      // the header too: three lines come back as 3, while the table holds two rows.
      if (!rows.length) throw new Decline(400, say('表格是空的', 'The table is empty'))
      const name = title || say('导入的表格', 'Imported table')
      const table = tablesOf(world).add(account.name, name, gridTable(rows))
      return { id: table.id, title: table.title, rows: rows.length }
    },
  ),
}

/*
 * Plays an edit by another person: it finds the table and cell, gives the writer access where
 * needed, shows them at that cell, stores the value and then announces the change.
 */
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { anything, object, optional, ShapeError, text } from '../../core/shape.ts'
import { tablesOf } from './tables.ts'

export const tableOrders: Orders = {
  /** Somebody else writes into the table: into the cell in which the account was at work last, unless told otherwise. */
  'write-in-table': order(
    object({
      ...whose,
      from: text,
      table: optional(text),
      cell: optional(object({ row: text, col: text })),
      value: anything,
    }),
    (given, world) => {
      const [account, other] = [accountOf(world, given.account), accountOf(world, given.from)]
      const tables = tablesOf(world)
      const table = tables.meant(account, given.table)
      // The cast rests on the place shape that the table endpoints declare, a cell with row and
      // col.
      const last = table.places.get(account.name) as { cell: { row: string; col: string } } | undefined
      const cell = given.cell ?? last?.cell
      const row = table.rows.find(({ id }) => id === cell?.row)
      // A remembered cell may name no row of this table, so both are checked before anything
      // changes.
      if (!cell || !row) throw new ShapeError('which cell?')
      // A role is given only when the table doesn't open for the writer, so an existing one isn't
      // overwritten.
      if (!tables.open(table.id, other)) table.people.set(other.name, 'editor')
      tables.present(table, other.name, { cell })
      row.cells[cell.col] = given.value
      tables.changed(table, other.name)
      return { table: table.id, cell }
    },
    { 'Lin writes into your cell': { from: 'lin', value: '林夏改的' } },
  ),
}

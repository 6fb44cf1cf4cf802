import { expect, test } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import { readCellText, writtenNumber, writtenOptions, writtenValue } from './cellTexts.ts'
import { type CloudTable, type CloudTableOp, readCloudTable } from './cloudTable.ts'
import { placePast } from './columnPlaces.ts'
import { shownRows } from './shownRows.ts'
import { TableEditing } from './TableEditing.ts'
import { type CellPlace, tableKind } from './tableKind.ts'

// Null stands for an emptied cell, undefined for text that is no number. Commas may part groups of
// three or four digits, so '12,0000' is 120000, but '1,5' and '12, 300' are refused rather than
// guessed at. 9007199254740991 is the last integer up to which doubles are exact; both longer
// integers are refused, even the one that ends in zeros, and so is a fraction with more digits
// than a double can hold.
test.each([
  ['1,200', 1200],
  ['１２', 12],
  ['¥1，200．5', 1200.5],
  ['−3', -3],
  ['12,0000', 120000],
  ['  ', null],
  ['260 箱', undefined],
  [' ¥ 1,200 ', 1200],
  ['\u202d260\u202c', 260],
  ['12 30 45', undefined],
  ['12, 300', undefined],
  ['¥120\t¥35.50', undefined],
  ['120\n.5', undefined],
  ['¥', undefined],
  ['1.2.3', undefined],
  ['1,5', undefined],
  ['110101198203047821', undefined],
  ['110101198203047000', undefined],
  ['9007199254740991', 9_007_199_254_740_991],
  ['0.12345678901234567891', undefined],
  ['-0012.50', -12.5],
  ['1e3', 1000],
])('"%s" in a column of numbers', (text, value) => expect(writtenNumber(text)).toBe(value))

test('a cell of a spreadsheet is pasted without the line break behind it', () => {
  const { columns } = readCloudTable({ columns: [{ id: 'name', type: 'text' }] })!
  // Only the break at the end goes; the one between the two lines belongs to the text.
  expect(writtenValue(columns[0]!, '纸箱\n60*40*30\n')).toBe('纸箱\n60*40*30')
})

// The doubled '、、' has nothing between its marks and yields no empty choice, and the spaces around
// a label are trimmed.
test('choices are parted by each of the commas that keyboards type', () =>
  expect(writtenOptions(' 在售,预售、、停售， 下架 ').map(({ label }) => label)).toEqual([
    '在售',
    '预售',
    '停售',
    '下架',
  ]))

// A column lands halfway between its new neighbours, or one beyond the end: from 1 to between 2
// and 3 is 2.5, past 3 is 4, before 1 is 0. Untold places count as 1, 2 and so on, so passing the
// second gives 3. Undefined means there is nowhere to go.
test.each([
  ['the first goes no further left', [1, 2, 3], 'c0', -1, undefined],
  ['between the next two', [1, 2, 3], 'c0', 1, 2.5],
  ['past the last', [1, 2, 3], 'c1', 1, 4],
  ['before the first', [1, 2, 3], 'c1', -1, 0],
  ['places that the relay doesn’t tell are counted', [undefined, undefined], 'c0', 1, 3],
] as const)('a column moves: %s', (_, ords, id, direction, place) => {
  const { columns } = readCloudTable({ columns: ords.map((ord, at) => ({ id: `c${at}`, ord })) })!
  expect(placePast(columns, id, direction)).toBe(place)
})

/**
 * Every fourth row, starting with r0, holds 'y': 300 of 1200.
 */
const rowsOf = (count: number) =>
  Array.from({ length: count }, (_, at) => ({ id: `r${at}`, ord: at, cells: { name: at % 4 ? 'x' : 'y' } }))

test('the view picks the rows, the first 500 are shown, and a row that was added here stays', () => {
  const columns = [{ id: 'name', type: 'text' }]
  const views = [{ filter: [{ col: 'name', op: 'eq', value: 'y' }], sort: [] }]
  const all = readCloudTable({ columns, rows: rowsOf(1200) })!
  const some = readCloudTable({ columns, views, rows: rowsOf(1200) })!
  const shown = (table: CloudTable, added: string[] = []) => {
    const { isCut, rows } = shownRows(table, new Set(added))
    return [rows.length, isCut, rows.at(-1)!.id]
  }
  // Without a filter 1200 rows pass and the cut falls after r499. A kept row outside the cut is
  // put behind it, which makes 501. The filter passes 300 rows, the last being r1196, so nothing
  // is cut; r1 holds 'x' and is there only because it is kept.
  expect(shown(all)).toEqual([500, true, 'r499'])
  expect(shown(all, ['r1199'])).toEqual([501, true, 'r1199'])
  expect(shown(some)).toEqual([300, false, 'r1196'])
  expect(shown(some, ['r1'])).toEqual([301, false, 'r1'])
})

test('a filter whose column was deleted hides no rows', () => {
  const views = [{ filter: [{ col: 'state', op: 'eq', value: '在售' }], sort: [] }]
  const table = readCloudTable({ columns: [{ id: 'name' }], views, rows: rowsOf(3) })!
  expect(shownRows(table, new Set()).rows).toHaveLength(3)
})

test('a broken record takes down nothing but itself', () => {
  const table = readCloudTable({
    role: 'god',
    columns: [null, { id: 'a', type: 'new', config: 7 }, { id: 'a' }, {}],
    rows: [{ id: 'r', cells: { a: { deep: [] }, b: Number.NaN }, styles: [] }, 'x', { id: 'r' }],
    views: { filter: 1 },
  })!
  // The null, the second 'a' and the column without an id are gone, as are the text among the rows
  // and the second 'r'. An unknown type turns into 'other', and an unknown role into 'viewer', the
  // one that may not write.
  expect(table).toMatchObject({ role: 'viewer', columns: [{ id: 'a', type: 'other' }], rows: [{ id: 'r' }] })
})

const allTypes = ['text', 'number', 'checkbox', 'select', 'formula', 'file', 'date']

/** A table in which everything that is written arrives at once. */
function openTable(cells: object, role = 'editor', columns: object[] = [], reloaded = columns) {
  // Without columns of its own, a test gets one for each type, named and identified by that type,
  // so that it can tap 'number' or 'date'.
  const read = (columns: object[]) => readCloudTable({ role, columns, rows: [{ id: 'r', cells }] })!
  let table = read(columns.length > 0 ? columns : allTypes.map((type) => ({ id: type, name: type, type })))
  const sent: CloudTableOp[] = []
  const write = (op: CloudTableOp) => {
    // Writes that a test makes in somebody else's name pass through here too, so `values` lists
    // them among the editor's own.
    sent.push(op)
    table = tableKind.apply(table, op)
  }
  const titles = () => [table.title, ...table.columns.map(({ name }) => name)]
  const places: (string | undefined)[] = []
  const item = {
    snapshot: () => ({
      item: table,
      error: '',
      undone: undefined,
      gone: false,
      refused: 0,
      adrift: '',
      others: [],
    }),
    write,
    operate: async () => true,
    // The table is built anew from the first cells and the `reloaded` columns, which is how a test
    // sets what the relay answers after a change. Cells written before are lost by it.
    reload: async () => {
      table = read(reloaded)
    },
    send: async () => {},
    here: (place: CellPlace | undefined) => void places.push(place?.col),
  }
  const said: string[] = []
  const editing = new TableEditing(item, (text) => said.push(text))
  // An operation without a value, such as a new name, is listed whole.
  const values = () => sent.map((op) => ('value' in op ? op.value : op))
  return {
    editing,
    places,
    said,
    titles,
    write,
    values,
    tap: (col: string) => editing.beginCellEdit({ row: 'r', col }),
  }
}

test('a field that nobody has changed never puts an old text back', () => {
  const { editing, tap, values, write } = openTable({ text: 'old' })
  tap('text')
  write({ t: 'cell.set', row: 'r', col: 'text', value: 'from somebody else' })
  editing.leave()
  tap('text')
  editing.type('changed')
  editing.type('from somebody else')
  editing.leave()
  // The one value is the colleague's. The first visit typed nothing, and the second ended on the
  // text that the cell already held, so neither wrote.
  expect(values()).toEqual(['from somebody else'])
})

test('what is being written is kept when the app goes, another cell is tapped or the table is left', () => {
  const { editing, places, tap, values } = openTable({ number: 1200 })
  tap('text')
  editing.type('ab')
  editing.keepText()
  editing.type('abc')
  tap('number')
  editing.type('1,300')
  editing.keepText()
  editing.leave()
  tap('text')
  editing.type('dropped by Escape')
  editing.drop()
  // `keepText` writes but leaves the field open, so 'ab' is followed by 'abc' from the same visit.
  // 1300 is there once, though both `keepText` and `leave` had the chance to write it.
  expect(values()).toEqual(['ab', 'abc', 1300])
  expect(places).toEqual(['text', undefined, 'number', undefined, 'text', undefined])
})

test('a name keeps none of the marks that turn letters around, or the relay would never show it', () => {
  const { editing, titles } = openTable({})
  editing.begin({ kind: 'title' })
  editing.type(' exe.\u202efdp ')
  editing.done()
  expect(titles()[0]).toBe('exe.fdp')
})

test('a name or a date that is being written is taken over by a tap elsewhere, and undoes nobody else’s', () => {
  const { editing, tap, titles, values, write } = openTable({})
  editing.begin({ kind: 'columnName', col: 'number' })
  editing.type('数量')
  tap('text')
  editing.begin({ kind: 'columnName', col: 'number' })
  write({ t: 'col.update', col: 'number', name: '件数' })
  editing.done()
  editing.begin({ kind: 'title' })
  editing.done()
  // '数量' was written by the tap on another cell. The second visit to the name typed nothing, so
  // the colleague's '件数' stays, and the untouched title writes nothing either.
  expect(titles().slice(0, 3)).toEqual(['', 'text', '件数'])
  tap('date')
  editing.type('2026-06-01')
  tap('date')
  editing.type('')
  tap('text')
  // The first two entries are the two new names of the column. Of the date only the first text was
  // written; the emptied field after it adds nothing.
  expect(values().slice(2)).toEqual(['2026-06-01'])
})

test.each([
  ['goes along into the formulas', '{件数} * 2', []],
  ['leaves them without a result, which is told', '{数量} * 2', ['金额']],
])('a new name of a column %s', async (_, expression, told) => {
  const columns = (name: string, expression: string) => [
    { id: 'count', name, type: 'number' },
    { id: 'sum', name: '金额', type: 'formula', config: { expression } },
  ]
  // The first set of columns is what the table opens with, the second what reloading brings once
  // the name has changed.
  const table = [columns('数量', '{数量} * 2'), columns('件数', expression)] as const
  const { editing, said } = openTable({}, 'editor', ...table)
  editing.begin({ kind: 'columnName', col: 'count' })
  editing.type('件数')
  editing.done()
  // Nothing awaits what follows on the new name, so the pending promises must settle before the
  // messages are looked at.
  await settled()
  expect(said).toEqual(
    told.map((name) => `${name} 的公式里还是原来的列名「数量」，算不出结果。改回原名就能恢复`),
  )
})

test('what is no number stays to be mended, or is told of when the cell is left', () => {
  const { editing, said, tap, values } = openTable({ number: 1200 })
  tap('number')
  editing.type('50%')
  editing.finish()
  expect(said).toEqual(['「50%」不是数字，没有写进去'])
  editing.finish()
  // The refused text is still in the field, and each further try tells of it again.
  expect([editing.snapshot().typed, said.length]).toEqual(['50%', 2])
  editing.type('1/2')
  editing.leave()
  expect(said).toHaveLength(3)
  tap('number')
  editing.type('50')
  editing.finish()
  // Leaving with '1/2' told a third time and wrote nothing, so 50 is the only value, and no field
  // is open any more.
  expect([values(), editing.busy.snapshot().now, said.length]).toEqual([[50], undefined, 3])
})

test('a number that its column would change is refused, and led to another column', () => {
  const { editing, said, tap, values } = openTable({})
  tap('number')
  editing.type('110101198203047821')
  editing.finish()
  expect([said[0], values()]).toEqual([expect.stringContaining('请写进文本列'), []])
  expect(editing.snapshot().typed).toBe('110101198203047821')
})

test('what the relay has computed reads as people count', () => {
  const columns = [{ id: 'sum', type: 'formula' }]
  const rows = [{ id: 'r', computed: { sum: 0.1 + 0.2 } }]
  const table = readCloudTable({ columns, rows })!
  // In doubles 0.1 + 0.2 is 0.30000000000000004. The value stands only under `computed`, where a
  // formula's result is read from.
  expect(readCellText(table.rows[0]!, table.columns[0]!)).toBe('0.3')
})

test('a tap ticks and unticks; formulas, files and viewers’ cells stay as they are', () => {
  const { editing, tap, values } = openTable({ checkbox: false })
  for (const col of ['checkbox', 'checkbox', 'formula', 'file']) tap(col)
  // The first tick turns false into true, the second turns it back. Neither tick leaves a field
  // open, and the formula and the file open none.
  expect([values(), editing.busy.snapshot().now]).toEqual([[true, false], undefined])
  const viewer = openTable({}, 'viewer')
  for (const col of ['checkbox', 'text']) viewer.tap(col)
  expect([viewer.values(), viewer.editing.busy.snapshot().now]).toEqual([[], undefined])
})

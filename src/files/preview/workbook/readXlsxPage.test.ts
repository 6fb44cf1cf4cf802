/*
 * Reads small workbooks, built in memory from pieces of XML, through `readXlsxPage`, and compares
 * the texts, totals and row numbers that come back. `read` asks for pages of four rows by three
 * columns unless a test brings its own. The tests share only constants and helpers without state,
 * so their order doesn't matter. The last one calls the helpers for cell and part names directly.
 */
import { expect, test } from 'vitest'
import { bytesSource } from '../archive/RangedSource.ts'
import { archiveOf, type TestWorkbook, workbookOf } from '../archive/testArchive.ts'
import { cellColumnIndex } from './cellColumnIndex.ts'
import { readXlsxPage } from './readXlsxPage.ts'
import { resolveWorkbookTarget } from './resolveWorkbookTarget.ts'

type PageRequest = Parameters<typeof readXlsxPage>[1]

/**
 * The request is spread last, so a `page` in it replaces the default whole, rows and columns
 * together.
 */
const read = (workbook: TestWorkbook, request: Partial<PageRequest> = {}) =>
  readXlsxPage(bytesSource(workbookOf(workbook)), { page: { rows: 4, cols: 3 }, ...request })

const numbered = (count: number) =>
  Array.from(
    { length: count },
    (_, row) => `<row r="${row + 1}"><c r="A${row + 1}"><v>${row + 1}</v></c></row>`,
  )

test('a page of a sheet, and how far the whole sheet reaches', async () => {
  const rows = [...numbered(9), '<row r="10"><c r="BZ10"><v>7</v></c></row>'].join('')
  const page = await read({ rows }, { offset: 6 })
  // Offset 6 lies in the page that starts at floor(6 / 4) * 4 = 4, hence rows 5 to 8. BZ is column
  // 2 * 26 + 26 = 78, and it counts although this page ends long before it.
  expect(page).toMatchObject({ offset: 4, clipped: true, total: { rows: 10, cols: 78 } })
  expect(page.rows).toEqual([5, 6, 7, 8].map((row) => [String(row), '', '']))
  // Column 77 belongs to the page that starts at 75, so BZ comes third. Only two rows are left
  // from 8 on, and the page isn't filled up to four.
  expect((await read({ rows }, { offset: 9, colOffset: 77 })).rows).toEqual([
    ['', '', ''],
    ['', '', '7'],
  ])
  // A sheet number past the end falls back to the last sheet, here an empty one.
  expect(await read({ rows }, { sheet: 7 })).toMatchObject({
    sheetNames: ['First', 'Second'],
    sheet: 1,
    rows: [],
    clipped: false,
  })
})

/**
 * Cells count their styles within `cellXfs` alone: `s="1"` is format 14 and `s="2"` is format 200.
 * If the `xf` in `cellStyleXfs` were counted too, each of them would move by one.
 */
const styles =
  '<numFmts><numFmt numFmtId="200" formatCode="0.00%"/></numFmts><cellStyleXfs><xf numFmtId="9"/></cellStyleXfs><cellXfs><xf/><xf numFmtId="14"/><xf numFmtId="200"/></cellXfs>'

// Escapes are undone in a single pass: `_x005F_` becomes an underscore, and the `x0041_` behind it
// stays as it is. The card has 18 digits, more than a number holds exactly, so it must stay text.
test.each([
  ['a number', '<c><v>1.50</v></c>', '1.5'],
  ['a share', '<c s="2"><v>0.125</v></c>', '12.50%'],
  ['a day', '<c s="1"><v>46193</v></c>', '2026/6/20'],
  ['yes', '<c t="b"><v>1</v></c>', 'TRUE'],
  ['an error', '<c t="e"><v>#DIV/0!</v></c>', '#DIV/0!'],
  ['a text of its own', '<c t="inlineStr"><is><t>a &amp; </t><t>b</t></is></c>', 'a & b'],
  ['a shared text', '<c t="s"><v>1</v></c>', '东京'],
  ['a line break of Windows', '<c t="str"><v>a_x000D_\nb_x005F_x0041_</v></c>', 'a\nb_x0041_'],
  ['a formula that nobody runs', '<c t="str"><f>HYPERLINK("x")</f><v>=x</v></c>', '=x'],
  ['a sum that nobody has calculated yet', '<c><f>SUM(B2:B3)</f><v></v></c>', '=SUM(B2:B3)'],
  ['a sum of nothing', '<c><f>SUM(B2:B3)</f><v>0</v></c>', '0'],
  ['a formula that gives no text', '<c t="str"><f>IF(A1="","",1)</f><v></v></c>', ''],
  ['the number of a card', '<c><v>110101198203047821</v></c>', '110101198203047821'],
])('%s', async (_, cell, text) => {
  // The second text is joined from its runs, while the reading aid in `rPh` must stay out of it.
  const strings = '<si><t>no</t></si><si><r><t>东</t></r><r><t>京</t></r><rPh><t>とうきょう</t></rPh></si>'
  expect((await read({ rows: `<row>${cell}</row>`, strings, styles })).rows).toEqual([[text]])
})

test('a workbook with more styles than anybody uses is read all the same', async () => {
  // The additions go in behind the first style, which the cell falls back to. By format 9 it would
  // read as a percentage.
  const many = styles.replace('<xf/>', `<xf/>${'<xf numFmtId="9" fontId="1" borderId="2"/>'.repeat(60_000)}`)
  expect((await read({ rows: '<row><c><v>1</v></c></row>', styles: many })).rows).toEqual([['1']])
})

test('a program that can’t calculate writes 0 for every sum, and says so', async () => {
  const rows = '<row><c><f>SUM(B2:B3)</f><v>0</v></c><c><v>0</v></c></row>'
  const settings = '<calcPr fullCalcOnLoad="1"/>'
  // Only the cell with a formula turns into one; a plain 0 in the same workbook is a real 0.
  expect((await read({ rows, settings })).rows).toEqual([['=SUM(B2:B3)', '0']])
  // A result of 0.5 shows that somebody did calculate, so the zeros count again. It stands in the
  // second row, outside the page of one row, and must be noticed there.
  const other = '<row><c><f>A2*2</f><v>0.5</v></c></row>'
  expect((await read({ rows: rows + other, settings }, { page: { rows: 1, cols: 2 } })).rows).toEqual([
    ['0', '0'],
  ])
})

test.each([
  ['what a program in Java has left at 0.0', '', '0.0'],
  ['the sums of a template that was filled in', '<calcPr fullCalcOnLoad="1"/>', '0'],
])('%s reads as the formula', async (_, settings, zero) => {
  // Results of `ROW` and `TODAY`, and an error, are no proof that the sums were calculated: the
  // zero must still give way to its formula.
  const known = ['ROW(A1)', 'TODAY()'].map((formula) => `<c><f>${formula}</f><v>46022</v></c>`).join('')
  const average = '<c t="e"><f>AVERAGE(C2:C3)</f><v>#DIV/0!</v></c>'
  const sum = `<row><c t="n"><f>SUM(B2:B3)</f><v>${zero}</v></c></row>`
  const { rows } = await read({ rows: `${sum}<row>${known}${average}</row>`, settings })
  expect(rows[0]![0]).toBe('=SUM(B2:B3)')
})

test('some files count their days from 1904, name no cells, or put a prefix before each element', async () => {
  const rows = '<x:row><x:c s="1"><x:v>0</x:v></x:c><x:c><x:v>2</x:v></x:c></x:row>'
  // Day 0 is the first of January 1904 under this setting. Without `r`, rows and cells take their
  // places by their order.
  const page = await read({ rows, styles, settings: '<workbookPr date1904="1"/>' })
  expect(page.rows).toEqual([['1904/1/1', '2']])
})

test('filtered rows take no place: a page shows as many as it can, with their numbers', async () => {
  const rows = Array.from({ length: 1000 }, (_, row) => {
    // Of the thousand rows nine stay visible: every hundredth from the first, without the one at
    // 200.
    const isHidden = row % 100 > 0 || row === 200
    return `<row r="${row + 1}"${isHidden ? ' hidden="1"' : ''}><c><v>${row}</v></c></row>`
  })
  const sheet = { rows: `${rows.join('')}<row r="1003"><c><v>7</v></c></row>` }
  expect(await read(sheet)).toMatchObject({
    rows: [['0'], ['100'], ['300'], ['400']],
    numbers: [1, 101, 301, 401],
    total: { rows: 12, cols: 1 },
    clipped: true,
  })
  // Rows 1001 and 1002 are missing from the file but not hidden, so they take places as blanks: 9
  // + 3 makes the total of 12.
  expect(await read(sheet, { offset: 8 })).toMatchObject({
    rows: [['900'], [''], [''], ['7']],
    numbers: [901, 1001, 1002, 1003],
  })
})

test('cells without words make a sheet no larger', async () => {
  const rows = '<row><c r="A1"><v>1</v></c><c r="XFD1" s="1"/></row><row r="1048576"><c s="1"/></row>'
  expect(await read({ rows, styles })).toMatchObject({
    rows: [['1']],
    total: { rows: 1, cols: 1 },
    clipped: false,
  })
  // This closes `sheetData` early and opens it again at the end, so the `xm:f` stands outside the
  // cells. But for its prefix it is named like the formula of a cell, and it mustn't make row 1500
  // count.
  const choices = '<row r="1500"><c s="1"/></row></sheetData><extLst><ext><x14:dataValidations>'
  const from =
    '<x14:formula1><xm:f>Second!$A$1:$A$9</xm:f></x14:formula1></x14:dataValidations></ext></extLst>'
  expect(await read({ rows: `${rows}${choices}${from}<sheetData>`, styles })).toMatchObject({
    total: { rows: 1, cols: 1 },
  })
})

test('a document type is refused before its entities can grow', async () => {
  const hostile = archiveOf({
    'xl/workbook.xml': '<!DOCTYPE x [<!ENTITY a "aaaa">]><workbook>&a;</workbook>',
  })
  const page = { rows: 1, cols: 1 }
  // The workbook lists no sheets and would fail anyway, so the message matters: it shows that the
  // document type was the reason.
  await expect(readXlsxPage(bytesSource(hostile), { page })).rejects.toThrow('不支持的表格 XML')
})

// The last two differ in where they fail: `none.xml` is a valid path to a part that isn't in the
// archive, while the other climbs above the root and is refused as a path.
test.each([
  ['a text that is missing', { rows: '<row><c t="s"><v>5</v></c></row>' }, '表格文字数据不完整'],
  [
    'a cell as long as a book',
    { rows: `<row><c><v>${'1'.repeat(40_000)}</v></c></row>` },
    '表格单元格过大，请下载后打开',
  ],
  ['a sheet that isn’t there', { rows: '', target: 'none.xml' }, '工作表内容不存在'],
  ['a sheet outside the workbook', { rows: '', target: '../../secret.xml' }, '表格引用无效'],
])('%s is told', async (_, workbook, text) => expect(read(workbook)).rejects.toThrow(text))

test('names of cells and parts', () => {
  expect(['A1', '$Z9', 'AA3', '7'].map(cellColumnIndex)).toEqual([0, 25, 26, -1])
  // A relative target starts from `xl`, a leading slash from the root of the archive, where `etc`
  // isn't the workbook's folder.
  expect(resolveWorkbookTarget('worksheets/./../a.xml')).toBe('xl/a.xml')
  expect(() => resolveWorkbookTarget('/etc/passwd')).toThrow('表格引用无效')
})

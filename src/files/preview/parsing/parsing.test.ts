/*
 * Tests the reading of files from bytes to answer: `ask` wraps a content into a `Blob` and sends
 * it through `handlePreviewRequest`, so that decoding, splitting, clipping and the final
 * shortening are checked together. Workbooks come from the xlsx library, from `workbookOf`, or as
 * handwritten XML from `archiveOf`. Failures are expected as answers with `ok: false`, not as
 * rejections. Where `toMatchObject` is used, fields that a test doesn't name may hold anything.
 */
import { utils, write } from '@e965/xlsx'
import { zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { archiveOf, workbookOf } from '../archive/testArchive.ts'
import { unpackArchive } from '../archive/unpackArchive.ts'
import { decodePreviewText } from './decodePreviewText.ts'
import { handlePreviewRequest } from './handlePreviewRequest.ts'
import type { PreviewParseRequest } from './messages.ts'

/**
 * `more` is spread last, so a test can replace the defaults, such as the first sheet.
 */
const ask = (
  kind: PreviewParseRequest['kind'],
  content: string | Uint8Array<ArrayBuffer>,
  more: Partial<PreviewParseRequest> = {},
) => handlePreviewRequest({ id: 1, kind, file: new Blob([content]), truncate: false, sheet: 0, ...more })

/**
 * 中文 in two bytes each. Read as UTF-8 they give only broken signs and no foreign letter, so the
 * decoder goes on to gb18030.
 */
const gbk = [0xd6, 0xd0, 0xce, 0xc4]

// The log keeps UTF-8 because its 12 Chinese characters are more than 10 times its one broken
// sign. In the Western text 0xe9 before a full stop is neither valid UTF-8 nor valid gb18030,
// which leaves windows-1252. Without a mark, 5 zeros in the odd places of 10 bytes and none in the
// even ones tell utf-16le.
test.each([
  ['UTF-8 with a mark', [0xef, 0xbb, 0xbf, ...new TextEncoder().encode('中文')], '中文', 'utf-8'],
  ['UTF-8 cut within a character', [...new TextEncoder().encode('中文')].slice(0, -1), '中', 'utf-8'],
  ['what Chinese Windows wrote', gbk, '中文', 'gb18030'],
  ['a Unicode text of Excel', [0xff, 0xfe, 0x2d, 0x4e, 0x87, 0x65], '中文', 'utf-16le'],
  ['the same of an old Mac', [0xfe, 0xff, 0x4e, 0x2d, 0x65, 0x87], '中文', 'utf-16be'],
  ['UTF-16 without a mark', [...'a = 1'].flatMap((char) => [char.charCodeAt(0), 0]), 'a = 1', 'utf-16le'],
  [
    'one broken byte in a log',
    [...new TextEncoder().encode('错误错误错误错误错误错误'), 0xff],
    '错误',
    'utf-8',
  ],
  ['Western text', [0x63, 0x61, 0x66, 0xe9, 0x2e], 'café.', 'windows-1252'],
])('%s', (_, bytes, text, encoding) => {
  const decoded = decodePreviewText(Uint8Array.from(bytes))
  // Only the beginning is compared, as the log goes on after the characters named here.
  expect(decoded.text.startsWith(text)).toBe(true)
  expect(decoded.encoding).toBe(encoding)
})

test('a long text ends with a whole line', async () => {
  const MiB = 1024 * 1024
  const line = `${'x'.repeat(999)}\n`
  const cut = await ask('text', line.repeat(3000), { truncate: true })
  expect(cut).toMatchObject({ ok: true, truncated: true })
  // 2 MiB are 2,097,152 bytes, which hold 2,097 whole lines of 1,000; the 152 letters after them
  // are dropped.
  expect('text' in cut && cut.text.length).toBe(Math.floor((2 * MiB) / 1000) * 1000)
  const endless = await ask('markdown', 'x'.repeat(3 * MiB), { truncate: true })
  // Without any line feed the cut stays where the limit puts it.
  expect('text' in endless && endless.text.length).toBe(2 * MiB)
})

test('a table of texts: uneven rows are filled up, empty lines left out', async () => {
  expect(await ask('csv', 'a;b\n\n1;"2;3";4\n;;\n')).toMatchObject({
    rows: [
      ['a', 'b', ''],
      ['1', '2;3', '4'],
    ],
    numbers: [1, 3],
    total: { rows: 2, cols: 3 },
    clipped: false,
  })
  const long = await ask('csv', 'a,b\n'.repeat(5000))
  expect(long).toMatchObject({ clipped: true, total: { rows: 5000, cols: 2 } })
  // With only two columns the limit on rows applies before the one on cells, while `total` goes on
  // counting to the end.
  expect('rows' in long && long.rows.length).toBe(2000)
})

test.each([
  ['two columns and an empty last line', 'a;b\n1;2\n'],
  ['a first line for Excel', 'sep=;\r\na;b\r\n1;2'],
  ['lines that end in two ways', 'a,b\r\n1,2\n'],
])('%s: the cells are told apart', async (_, text) => {
  const rows = [
    ['a', 'b'],
    ['1', '2'],
  ]
  // The line `sep=;` is taken off before the counting begins, so the numbers are 1 and 2 in this
  // case as well.
  expect(await ask('csv', text)).toMatchObject({ rows, numbers: [1, 2] })
})

// A quote encloses a cell only if it stands at the cell's beginning and its closing one is
// followed by a delimiter, a line end or the end of the text, with nothing but spaces between.
// Otherwise it is a letter, and the cell ends at the next delimiter.
test.each([
  [
    'quotes around a part of a cell',
    '品名,数\n"超人"剃须刀,2\n27" 屏,3\n"甲"\n',
    ['"超人"剃须刀', '27" 屏', '甲'],
  ],
  ['a quote that never closes', '品名,数\n"27寸屏,2\n乙,3\n', ['"27寸屏', '乙']],
  ['quotes, commas and line ends in a cell', '品名,数\n"甲,""乙""\r\n丙" ,2\n', ['甲,"乙"\n丙']],
  [
    'numbers that are kept as texts',
    '品名,数\n="00123",1\n"=""110101198203047821""",1\n',
    ['00123', '110101198203047821'],
  ],
  ['lists in every cell', '品名(红;蓝;绿),数\n甲;乙;丙,1\n', ['甲;乙;丙']],
  ['prices of other countries', 'Artikel;Preis\nTee, lose, grün;1,50\n', ['Tee, lose, grün']],
])('%s: each row has its own cells', async (_, text, column) => {
  // The delimiter is guessed in each case. With lists in the cells, comma and semicolon both
  // divide evenly, and the comma wins as the first one tried. With the foreign prices, commas give
  // rows of 1 and 4 cells, semicolons 2 and 2, so the semicolon is the more even.
  const read = await ask('csv', text)
  expect('rows' in read && read.rows.slice(1).map(([cell]) => cell)).toEqual(column)
})

test('a sheet tells whether pictures or charts lie over its cells', async () => {
  const rows = '<row><c><v>1</v></c></row>'
  // The tags stand the wrong way round on purpose: a drawing belongs beside the sheet data, not
  // within it.
  const drawing = '</sheetData><drawing r:id="r1"/><sheetData>'
  expect(await ask('sheet', workbookOf({ rows }))).toMatchObject({ isIllustrated: false })
  expect(await ask('sheet', workbookOf({ rows: rows + drawing }))).toMatchObject({ isIllustrated: true })
  // A picture in a cell is written as a formula. Its text would mean nothing to a reader, so the
  // cell is expected to be empty.
  const inCell = '<row><c t="str"><f>_xlfn.DISPIMG("ID_1",1)</f><v>=DISPIMG("ID_1",1)</v></c></row>'
  expect(await ask('sheet', workbookOf({ rows: inCell + rows }))).toMatchObject({
    isIllustrated: true,
    rows: [[''], ['1']],
  })
})

const book = utils.book_new()
const sheet = utils.aoa_to_sheet([['Name', 'Sum'], [], ['东京', 1234.5]])
// Shows whether a reader applies number formats: 1234.5 becomes 1,234.50.
sheet.B3.z = '#,##0.00'
utils.book_append_sheet(book, sheet, 'First')
// Only B3 is filled, after two blank rows and a blank column.
utils.book_append_sheet(book, utils.aoa_to_sheet([[], [], [null, 'z']]), 'Second')

// Both sheets are read in each format. The second request asks for sheet 7 of two and is answered
// with the last one, whose index is 1.
test.each(['xlsx', 'xlsm', 'xlsb', 'biff8', 'ods'] as const)(
  'a workbook of the kind %s',
  async (bookType) => {
    const bytes = new Uint8Array(write(book, { type: 'array', bookType }))
    expect(await ask('sheet', bytes)).toMatchObject({
      sheetNames: ['First', 'Second'],
      rows: [
        ['Name', 'Sum'],
        ['', ''],
        // The library writes the open format without its numbers' looks.
        ['东京', bookType === 'ods' ? '1234.5' : '1,234.50'],
      ],
      total: { rows: 3, cols: 2 },
      clipped: false,
    })
    // Blank rows and columns at the beginning stay, so that the numbers are those of the file.
    expect(await ask('sheet', bytes, { sheet: 7 })).toMatchObject({
      sheet: 1,
      rows: [
        ['', ''],
        ['', ''],
        ['', 'z'],
      ],
    })
  },
)

test('an old workbook whose texts are in the Chinese encoding', async () => {
  const written = utils.book_new(utils.aoa_to_sheet([['NAME', 12]]))
  const bytes = new Uint8Array(write(written, { type: 'array', bookType: 'biff5' }))
  // Overwrites bytes in place, so `by` must be as long as `known`, or the records after it would
  // be damaged. If nothing is found, `at` is -1 and `set` throws, so the test can't go on with an
  // unchanged file.
  const replace = (known: readonly number[], by: readonly number[]) => {
    const at = bytes.findIndex((_, at) => known.every((byte, index) => bytes[at + index] === byte))
    bytes.set(by, at)
  }
  // 姓名 takes four bytes, as many as `NAME` has letters.
  replace(
    [...'NAME'].map((letter) => letter.charCodeAt(0)),
    [0xd0, 0xd5, 0xc3, 0xfb],
  )
  // The bytes of a text don't tell their encoding, so the file's own note about it is changed,
  // too.
  replace([0x42, 0, 2, 0, 0xe4, 0x04], [0x42, 0, 2, 0, 0xa8, 0x03])
  expect(await ask('sheet', bytes)).toMatchObject({ rows: [['姓名', '12']] })
})

const cell = (v: number, z: string | number) => ({ t: 'n' as const, v, z })

test.each(['xlsx', 'xlsb', 'biff8'] as const)('sums and days of the kind %s', async (bookType) => {
  // The comma in the first format divides by 1,000, and the dot is a mere letter before the last
  // digit: 1,234,567 becomes 1235 and then 123.5万. The second shows negative numbers in red
  // without a minus; as a text has no colour, the sign is expected to stay.
  const row = [cell(1_234_567, '0\\.0,"万"'), cell(-5, '0.00;[Red]0.00'), cell(46_085, 'yyyy年m月d日')]
  const error = { t: 'e' as const, v: 7 }
  const written = utils.book_new(utils.aoa_to_sheet([[...row, error, cell(46_085, '"day "0')]]))
  const bytes = new Uint8Array(write(written, { type: 'array', bookType }))
  if (bookType === 'biff8') nameOnlyByNumber(bytes, 31)
  // The last cell holds the same number as the third. Once its format is replaced in the old
  // workbook, it is shown as a day instead of `day 46085`.
  const day = bookType === 'biff8' ? '2026/3/4' : 'day 46085'
  expect(await ask('sheet', bytes)).toMatchObject({
    rows: [['123.5万', '-5.00', '2026年3月4日', '#DIV/0!', day]],
  })
})

/** Gives the last look of an old workbook's cells a format that the file doesn't spell out. */
function nameOnlyByNumber(bytes: Uint8Array, format: number) {
  const look = [0xe0, 0, 20, 0]
  // Searched from the end, so that only the fifth cell of the row changes its look.
  const at = bytes.findLastIndex((_, at) => look.every((byte, index) => bytes[at + index] === byte))
  bytes[at + 6] = format
}

test('a sheet of the open format: a row that is there a billion times, and more in a cell than its words', async () => {
  const cells = `
    <t:table-cell t:number-columns-repeated="2"/>
    <t:table-cell t:number-columns-repeated="900000000"><o:annotation><x:p>note</x:p></o:annotation><x:p>a <x:span>b</x:span><x:s x:c="3"/>c</x:p><x:p>d</x:p></t:table-cell>`
  // Laid out in full, this would be some 810 quadrillion cells, so a reader has to count the
  // repeats and build only what is shown.
  const content = `<o:document-content xmlns:o="o" xmlns:t="t" xmlns:x="x"><t:table t:name="One"><t:table-row t:number-rows-repeated="900000000">${cells}</t:table-row></t:table></o:document-content>`
  const answer = await ask('sheet', archiveOf({ 'META-INF/manifest.xml': '<m/>', 'content.xml': content }))
  expect(answer).toMatchObject({
    sheetNames: ['One'],
    total: { rows: 900_000_000, cols: 900_000_002 },
    clipped: true,
  })
  const rows = 'rows' in answer ? answer.rows : []
  // The cells shown are limited to 400 rows of 60 columns.
  expect(rows).toHaveLength(400)
  // A span flows into its paragraph, `x:s` stands for three spaces, a second paragraph begins a
  // new line, and the note is left out. Two empty cells and 58 full ones make up the 60 columns.
  expect(rows[399]).toEqual(['', '', ...Array(58).fill('a b   c\nd')])
})

test('a sheet of the open format: merged cells keep their columns, and values without words are shown as they are', async () => {
  // Words go before the value: 0.5 is shown as 50%, and 0 with an empty paragraph as nothing.
  // Without words the value or the date itself is shown. The covered cell counts as an empty one,
  // or all that follow would move a column to the left.
  const cells = `
    <t:table-cell o:value="1234.5"/><t:covered-table-cell/><t:table-cell o:date-value="2026-01-05"/>
    <t:table-cell o:value="0"><x:p/></t:table-cell><t:table-cell o:value="0.5"><x:p>50%</x:p></t:table-cell>
    <t:table-cell t:formula="of:=SUM([.B2:.B3])"/><t:table-cell t:formula="of:=[.A1]" o:value-type="string"/><t:table-cell o:value="1"/>`
  const content = `<o:document-content xmlns:o="o" xmlns:t="t" xmlns:x="x"><t:table t:name="One"><t:table-row>${cells}</t:table-row></t:table></o:document-content>`
  const answer = await ask('sheet', archiveOf({ 'META-INF/manifest.xml': '<m/>', 'content.xml': content }))
  // A formula without a result is shown itself, freed from prefix, brackets and dots. The one that
  // calls its result a string is taken for an empty text instead.
  expect(answer).toMatchObject({ rows: [['1234.5', '', '2026-01-05', '', '50%', '=SUM(B2:B3)', '', '1']] })
})

/** Cost prices, filtered rows and wages are hidden; a group is only folded away. */
function secretive() {
  const table = utils.aoa_to_sheet([
    ['Name', 'Cost', 'Price', 'May'],
    ['a', 1, 2, 3],
    ['b', 4, 5, 6],
    ['c', 7, 8, 9],
  ])
  // Column B and row 2 are simply hidden. Column D and row 4 are hidden with a `level`, which
  // makes them part of a folded group, so they are expected to be shown.
  table['!cols'] = [{}, { hidden: true }, {}, { hidden: true, level: 1 }]
  table['!rows'] = [{}, { hidden: true }, {}, { hidden: true, level: 1 }]
  const book = utils.book_new(utils.aoa_to_sheet([['wages']]), 'Wages')
  utils.book_append_sheet(book, table, 'Prices')
  // Belongs to the sheets by position: `Wages` is hidden, `Prices` isn't.
  book.Workbook = { Sheets: [{ Hidden: 2 }, { Hidden: 0 }] }
  return book
}

// The library writes no hidden rows into the old format.
test.each([
  ['xlsx', [1, 3, 4]],
  ['xlsb', [1, 3, 4]],
  ['biff8', [1, 2, 3, 4]],
] as const)('what the sender has hidden in a workbook of the kind %s stays so', async (bookType, numbers) => {
  const rows = [
    ['Name', 'Price', 'May'],
    ['a', '2', '3'],
    ['b', '5', '6'],
    ['c', '8', '9'],
  ]
  // Sheet 0 is asked for and `Prices` is answered, so hidden sheets don't count. `numbers` keeps
  // each row's place in the file, while `total` counts only what may be seen: three columns of
  // four.
  expect(await ask('sheet', new Uint8Array(write(secretive(), { type: 'array', bookType })))).toMatchObject({
    sheetNames: ['Prices'],
    rows: numbers.map((number) => rows[number - 1]),
    numbers,
    total: { rows: numbers.length, cols: 3 },
    clipped: false,
  })
})

test('what the sender has hidden in a sheet of the open format stays so', async () => {
  const cells = (...texts: string[]) =>
    texts.map((text) => `<t:table-cell><x:p>${text}</x:p></t:table-cell>`).join('')
  // A sheet is hidden through its style: `ta1` isn't displayed, `ta2` is. Columns and rows say it
  // themselves, and here, too, those within a group are only folded.
  const content = `<o:document-content xmlns:o="o" xmlns:t="t" xmlns:x="x" xmlns:s="s">
    <s:style s:name="ta1"><s:table-properties t:display="false"/></s:style>
    <s:style s:name="ta2"><s:table-properties t:display="true"/></s:style>
    <t:table t:name="Wages" t:style-name="ta1"><t:table-row>${cells('wages')}</t:table-row></t:table>
    <t:table t:name="Prices" t:style-name="ta2">
      <t:table-column/><t:table-column t:visibility="collapse"/><t:table-column/>
      <t:table-column-group><t:table-column t:visibility="collapse"/></t:table-column-group>
      <t:table-row>${cells('Name', 'Cost', 'Price', 'May')}</t:table-row>
      <t:table-row t:visibility="filter" t:number-rows-repeated="2">${cells('a', '1', '2', '3')}</t:table-row>
      <t:table-row-group><t:table-row t:visibility="collapse">${cells('b', '4', '5', '6')}</t:table-row></t:table-row-group>
    </t:table></o:document-content>`
  const answer = await ask('sheet', archiveOf({ 'META-INF/manifest.xml': '<m/>', 'content.xml': content }))
  // The filtered row is repeated and takes the numbers 2 and 3, so the row of `b` is number 4. It
  // is collapsed, but stands in a group and therefore stays.
  expect(answer).toMatchObject({
    sheetNames: ['Prices'],
    rows: [
      ['Name', 'Price', 'May'],
      ['b', '5', '6'],
    ],
    numbers: [1, 4],
    total: { rows: 2, cols: 3 },
  })
})

test.each(['/content.xml', 'Root Entry/content.xml'])(
  'a sheet whose part is called %s is only counted, too',
  async (name) => {
    const row =
      '<t:table-row t:number-rows-repeated="20000"><t:table-cell t:number-columns-repeated="99"><x:p>a</x:p></t:table-cell></t:table-row>'
    const content = `<o:document-content xmlns:o="o" xmlns:t="t" xmlns:x="x"><t:table t:name="One">${row}</t:table></o:document-content>`
    const file = archiveOf({ 'META-INF/manifest.xml': '<m/>', 'styles.xml': '<s/>', [name]: content })
    // The size is the whole one, 20,000 rows of 99 cells, so the content was found under its
    // unusual name and its repeats were counted.
    expect(await ask('sheet', file)).toMatchObject({ total: { rows: 20_000, cols: 99 }, clipped: true })
  },
)

test('one long text in thousands of cells is cut, and others stay whole; nobody has thousands of sheets', async () => {
  // The long text lies in the file once, but 15 cells of each row refer to it: 6,000 cells with
  // 192 million letters in all.
  const strings = `<si><t>${'x'.repeat(32_000)}</t></si><si><t>${'y'.repeat(150)}</t></si>`
  const row = `<row>${'<c t="s"><v>0</v></c>'.repeat(15)}<c t="s"><v>1</v></c></row>`
  const answer = await ask('sheet', workbookOf({ rows: row.repeat(400), strings }))
  const rows = 'rows' in answer ? answer.rows : []
  expect(rows).toHaveLength(400)
  // The short texts take 60,000 of the million letters; the other 940,000 are shared by 6,000
  // cells, 156 for each and an ellipsis. That makes 1,002,000.
  expect(rows.flat().join('').length).toBeLessThan(1_010_000)
  expect(rows[7]![15]).toBe('y'.repeat(150))
  const long = await ask('csv', `a,${'x'.repeat(4_000_000)}`)
  // Nearly the whole budget would be left for this cell, so the limit for a single one applies:
  // 32,768 letters and the ellipsis.
  expect('rows' in long && long.rows[0]![1]!.length).toBeLessThan(33_000)

  // All 80,000 entries lead to the same sheet, so the file stays small and only the list of names
  // is long.
  const sheets = '<sheet name="A" sheetId="1" r:id="r1"/>'.repeat(80_000)
  const crowded = await ask('sheet', workbookOf({ rows: '<row><c><v>1</v></c></row>', settings: sheets }))
  expect(crowded).toMatchObject({ rows: [['1']] })
  expect('sheetNames' in crowded && crowded.sheetNames.length).toBe(300)
})

test('the size of a long sheet is that of the whole', async () => {
  // More rows than a reader is asked for, which is 2,000, so the total can't be the number of rows
  // it returns.
  const rows = Array.from({ length: 3006 }, (_, row) => [row])
  const long = utils.book_new(utils.aoa_to_sheet(rows))
  for (const bookType of ['xlsx', 'biff8'] as const)
    expect(await ask('sheet', new Uint8Array(write(long, { type: 'array', bookType })))).toMatchObject({
      total: { rows: 3006, cols: 1 },
      clipped: true,
    })
})

test('a page of a large workbook', async () => {
  const rows = Array.from({ length: 500 }, () => '<row><c><v>1</v></c></row>').join('')
  // The answer begins at 400, not at 450: with pages of 400 rows, an offset within a page leads to
  // the page's beginning.
  const page = { offset: 450, colOffset: 0 }
  expect(await ask('sheet', workbookOf({ rows }), { page })).toMatchObject({
    offset: 400,
    total: { rows: 500 },
  })
})

// The errors arise in different places: `hello` fails the check of the first bytes, the two halves
// begin like an archive and fail in their readers, and `pdf` has no reader here.
test.each([
  [
    'a text that is called a workbook',
    'sheet',
    'hello',
    '这个文件不像表格(可能已损坏,或者只是扩展名写成了表格)',
  ],
  ['half an archive', 'sheet', 'PK\u0003\u0004', '这个文件打不开,可能已经损坏'],
  ['half a document', 'word', 'PK\u0003\u0004', '这个文件打不开,可能已经损坏'],
  ['a kind that isn’t read here', 'pdf', '', '这里不解析 pdf'],
] as const)('%s is told', async (_, kind, content, error) =>
  expect(await ask(kind, content)).toEqual({ id: 1, ok: false, error }),
)

test('an archive whose files share their bytes is refused', async () => {
  const [offsetAt, sizeAt] = [42, 24]
  const archive = zipSync({ a: new Uint8Array(5_000_000), b: new Uint8Array(0) }, { level: 0 })
  const view = new DataView(archive.buffer)
  // An archive without a comment ends with a record of 22 bytes, whose field 6 bytes before the
  // end tells where the directory begins.
  const directory = view.getUint32(archive.length - 6, true)
  // A directory entry has 46 fixed bytes and then its name, here a single letter.
  const second = directory + 46 + 1
  // The second entry leads to the first one's bytes, and both say that they are empty.
  archive.copyWithin(second, directory, directory + 46)
  for (const entry of [directory, second]) view.setUint32(entry + sizeAt, 0, true)
  // Makes sure that the second entry now leads to the very start of the archive, where the first
  // file lies.
  expect(view.getUint32(second + offsetAt, true)).toBe(0)
  for (const kind of ['word', 'sheet'] as const)
    expect(await ask(kind, archive)).toMatchObject({ error: '这个文件打不开,可能已经损坏' })
  // Called directly with a limit of 1,000,000 bytes, the unpacking refuses the archive as too
  // large, although both entries claim to hold nothing.
  expect(() => unpackArchive(archive, 1_000_000)).toThrow('文件太大，无法预览，请下载后打开')
})

test('an archive that swells is refused', async () => {
  // Random bytes hardly shrink, so the archive holds about as much as it unpacks to.
  const noise = Uint8Array.from({ length: 200_000 }, () => Math.random() * 256)
  const bomb = zipSync({ 'content.xml': noise }, { level: 1 })
  const view = new DataView(bomb.buffer)
  // Only the size that the directory declares is raised, to 140 million bytes. The refusal thus
  // rests on the declaration, not on what comes out.
  view.setUint32(view.getUint32(bomb.length - 6, true) + 24, 140_000_000, true)
  for (const kind of ['word', 'sheet'] as const)
    expect(await ask(kind, bomb)).toMatchObject({ error: '文件太大，无法预览，请下载后打开' })
})

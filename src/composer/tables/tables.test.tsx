/*
 * Follows a pasted table from its HTML to the picture that is sent. The first tests compare the
 * grid found in a piece of HTML with the expected one, including input that is huge or carries
 * scripts. The next ones draw grids in a real browser and read the picture's size and colours
 * back. The last one clicks through the sheet and checks that it closes and passes on a named
 * file.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { closeWith } from '#ui/layers/Over.tsx'
import { detectPastedTable } from './detectPastedTable.ts'
import { PastedTableSheet } from './PastedTableSheet.tsx'
import { renderTableImage } from './renderTableImage.ts'

/**
 * Puts each row's cells into a row of one table; the cells bring their own tags, so that a case
 * can give them spans.
 */
const table = (...rows: string[]) => `<table>${rows.map((row) => `<tr>${row}</tr>`).join('')}</table>`

// Each case has a name, the HTML and the grid expected of it, where undefined means that the paste
// isn't taken for a table. A row may be shorter than the widest: an empty cell alone gives [''].
test.each<[string, string, string[][] | undefined]>([
  [
    'two rows of two cells',
    table('<th>a</th><th> b\n c</th>', '<td>1</td><td>2</td>'),
    [
      ['a', 'b c'],
      ['1', '2'],
    ],
  ],
  ['empty rows stay', table('<td>a</td><td>b</td>', '<td></td>', '<td>1</td>'), [['a', 'b'], [''], ['1']]],
  [
    'wide cells take their columns',
    table('<td colspan=3>a</td>', '<td colspan=x>1</td>'),
    [['a', '', ''], ['1']],
  ],
  [
    'tall cells take theirs in the rows below',
    table(
      '<td rowspan=2>华东</td><td>张三</td><td rowspan=99>元</td>',
      '<td>李四</td>',
      '<td colspan=2>共</td>',
    ),
    [
      ['华东', '张三', '元'],
      ['', '李四', ''],
      ['共', '', ''],
    ],
  ],
  [
    'a cell ends with its part of the table',
    '<table><thead><tr><th rowspan=2>a<th>b</thead><tbody><tr><td>1<td>2</tbody></table>',
    [
      ['a', 'b'],
      ['1', '2'],
    ],
  ],
  [
    'lines of a cell stay apart',
    table('<td>单价<br>含税</td><td><p>100</p><p>200</p></td>', '<td>1</td><td>2</td>'),
    [
      ['单价 含税', '100 200'],
      ['1', '2'],
    ],
  ],
  [
    'a spreadsheet brings its styles',
    `<x-sheet><style>td {}</style></x-sheet>${table('<td>a</td><td>b</td>', '<td>1</td><td>2</td>')}<p>&nbsp;</p>`,
    [
      ['a', 'b'],
      ['1', '2'],
    ],
  ],
  [
    'words stay around theirs',
    `<p>见下表</p>${table('<td>a</td><td>b</td>', '<td>1</td><td>2</td>')}`,
    undefined,
  ],
  ['one row is no table', table('<td>a</td><td>b</td>'), undefined],
  ['nor is one column', table('<td>a</td>', '<td>b</td>'), undefined],
  ['nor a text that speaks of one', '&lt;table&gt; <tablet>', undefined],
])('%s', (_, html, grid) => expect(detectPastedTable(html)).toEqual(grid))

test('a huge table is cut, and a hostile one does nothing', () => {
  // Six cells that span 100 columns ask for 600 in each of 2500 rows; 2001 rows of 200 are left.
  const huge = detectPastedTable(
    table(...Array.from({ length: 2500 }, () => '<td colspan=100>a</td>'.repeat(6))),
  )
  expect([huge?.length, huge?.[0]?.length]).toEqual([2001, 200])
  const attack = vi.fn()
  // Inline handlers and scripts look names up on the window, so the spy has to be there to be
  // reached.
  Object.assign(window, { attack })
  const cell = '<td><img src=x onerror=attack()><script>attack()</script>a</td>'
  detectPastedTable(table(cell + cell, cell + cell))
  expect(attack).not.toHaveBeenCalled()
})

async function pixels(grid: string[][]) {
  const picture = await createImageBitmap(await renderTableImage(grid))
  const canvas = new OffscreenCanvas(picture.width, picture.height)
  const pen = canvas.getContext('2d')!
  pen.drawImage(picture, 0, 0)
  // Takes places in the table's own pixels: the picture has two for each of them, which is also
  // why its size is halved below. Opacity is left out.
  const at = (x: number, y: number) => [...pen.getImageData(x * 2, y * 2, 1, 1).data.slice(0, 3)]
  return { width: picture.width / 2, height: picture.height / 2, at }
}

test('the picture has a head, and columns as wide as their longest cell', async () => {
  const { width, height, at } = await pixels([['a', '很长'.repeat(60)], ['1'], ['2', '3', '4']])
  // The outer columns stay at the narrowest 44, the 120 characters stop at 240, and one pixel is
  // for the last line. The third column exists because of the last row alone. Three rows of 30 and
  // a line make 91.
  expect([width, height]).toEqual([44 + 240 + 44 + 1, 91])
  // Both places are in the first column, beside its single letter: one in the head, one in the row
  // below.
  expect([at(30, 5), at(30, 45)]).toEqual([
    [0xf3, 0xf1, 0xec],
    [255, 255, 255],
  ])
})

test('a table that no canvas can hold is refused instead of coming out blank', async () => {
  // 2001 rows are 60031 pixels high, and 120062 once doubled.
  const rows = Array.from({ length: 2001 }, () => ['a', 'b'])
  await expect(renderTableImage(rows)).rejects.toThrow('图片编码失败')
})

test('the sheet closes at once and gives the picture a name', async () => {
  const onPicture = vi.fn()
  const close = closeWith(vi.fn())
  const pasted = { grid: [['a', 'b'], ['1']], text: 'a\tb\n1' }
  const ctl = { account: '', username: '', httpAuth: () => null }
  const given = { ctl, table: pasted, onPicture, onText: vi.fn(), close }
  const screen = await render(<PastedTableSheet {...given} />)
  await expect.element(screen.getByRole('dialog', { name: '检测到表格' })).toHaveTextContent('(2 行 × 2 列)')
  await screen.getByRole('button', { name: '转成图片发送' }).click()
  // Checked without waiting, while the picture is polled for: closing doesn't wait until it is
  // drawn.
  expect(close).toHaveBeenCalledOnce()
  await expect.poll(() => onPicture.mock.calls[0]?.[0].name).toMatch(/^表格-\d\d-\d\d\.png$/)
})

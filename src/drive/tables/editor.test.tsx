import { afterEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { CloudTableEditor } from './CloudTableEditor.tsx'
import type { CloudTableOp } from './cloudTable.ts'

afterEach(() => vi.unstubAllGlobals())

interface RawRow {
  id: string
  ord: number
  cells: Record<string, unknown>
  styles?: Record<string, object>
}

const options = [
  { id: 'on', label: '在售', color: '#2f9e44' },
  { id: 'pre', label: '预售', color: '#1971c2' },
]

/** A relay with one table, which does what it is told and can be told more by somebody else. */
function relayWith(more: object = {}, count = 30) {
  const table = {
    title: '六月新品备货',
    role: 'owner',
    columns: [
      { id: 'name', name: '商品', type: 'text', ord: 1 },
      { id: 'state', name: '状态', type: 'select', ord: 2, config: { options } },
      { id: 'who', name: '负责人', type: 'person', ord: 3 },
      { id: 'count', name: '数量', type: 'number', ord: 4 },
      { id: 'sum', name: '金额', type: 'formula', ord: 5, config: { expression: '{数量} * 2' } },
      { id: 'on', name: '上架', type: 'date', ord: 6 },
      { id: 'done', name: '到货', type: 'checkbox', ord: 7 },
    ],
    rows: Array.from(
      { length: count },
      (_, at): RawRow => ({
        id: `r${at}`,
        ord: at,
        cells: {
          name: `商品 ${at}`,
          count: 240 - at,
          state: at % 3 ? 'on' : 'pre',
          who: 'lin',
          done: at % 2 === 0,
        },
      }),
    ),
    views: [],
    participants: ['lin', 'song'],
    ...more,
  }
  const asked: unknown[] = []
  let refusal = ''
  vi.stubGlobal('fetch', async (url: string, init: RequestInit = {}) => {
    const body = init.body ? JSON.parse(String(init.body)) : undefined
    if (init.method !== 'GET') asked.push(body ?? init.method)
    if (refusal) return new Response(JSON.stringify({ error: refusal }), { status: 403 })
    for (const op of (body?.ops ?? []) as CloudTableOp[]) {
      if (op.t === 'cell.set') table.rows.find(({ id }) => id === op.row)!.cells[op.col] = op.value
      if (op.t === 'cell.style') table.rows.find(({ id }) => id === op.row)!.styles = { [op.col]: op.style }
      if (op.t === 'row.add') table.rows.push({ id: `new${table.rows.length}`, ord: 999, cells: {} })
    }
    return new Response(JSON.stringify(url.endsWith('/t1') && init.method === 'GET' ? table : {}))
  })
  let hear = (_: object) => {}
  const ctl = {
    account: '',
    username: 'me',
    httpAuth: () => ({ base: 'https://relay.example.org', token: 't' }),
    onDocs: () => () => {},
    onImStatus: () => () => {},
    onLinkRestored: () => () => {},
    onPrimaryChanged: () => () => {},
    onTables: (listener: typeof hear) => {
      hear = listener
      return () => {}
    },
  }
  const refuse = (text: string) => {
    refusal = text
  }
  return { asked, ctl, refuse, table, tell: (push: object) => hear({ table: 't1', ...push }) }
}

async function open(relay: ReturnType<typeof relayWith>) {
  const onBack = vi.fn()
  const page = await render(
    <div style={{ height: '100vh' }}>
      <CloudTableEditor ctl={relay.ctl as never} id="t1" onBack={onBack} />
    </div>,
  )
  return { page, onBack, button: (name: string, exact = true) => page.getByRole('button', { name, exact }) }
}

test('whoever writes keeps the field, its words and its place while others change the order of the rows', async () => {
  const relay = relayWith({ views: [{ filter: [], sort: [{ col: 'count', dir: 'desc' }] }] }, 200)
  const { button, page } = await open(relay)
  await button('6 商品 商品 5').click()
  await userEvent.keyboard(' 新')
  const field = page.getByRole('textbox', { name: '商品' })
  const top = () => field.element().getBoundingClientRect().top
  const before = top()
  relay.table.rows[5]!.cells = { ...relay.table.rows[5]!.cells, count: 140.5 }
  relay.tell({ event: 'ops' })
  await expect.element(button('商品 5 数量 140.5')).toBeInTheDocument()
  await expect.element(field).toHaveFocus()
  expect(Math.abs(top() - before)).toBeLessThan(1)
  await userEvent.keyboard('品')
  await page.unmount()
  await expect
    .poll(() => relay.asked)
    .toContainEqual({ ops: [{ t: 'cell.set', row: 'r5', col: 'name', value: '商品 5 新品' }] })
})

test('a cell that is being written goes on when the phone was put away', async () => {
  const relay = relayWith({}, 3)
  const { button, page } = await open(relay)
  await button('商品 0 数量 240').click()
  await userEvent.keyboard('1')
  // The page loses the focus, but the field is still the one that has it there.
  const field = page.getByRole('textbox', { name: '数量' })
  field.element().dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
  // Whoever looks at another window has told the others what is written so far.
  await expect.poll(() => relay.table.rows[0]!.cells.count).toBe(2401)
  await userEvent.keyboard('4{Enter}')
  await expect.element(button('商品 0 数量 24014')).toBeVisible()
})

const setValue = Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')!.set!

test('cells that are pasted into one of numbers make no number together; Enter ends the writing', async () => {
  const relay = relayWith({}, 3)
  const { button, page } = await open(relay)
  await button('商品 0 数量 240').click()
  const field = page.getByRole('textbox', { name: '数量' })
  const change = (value: string, inputType: string) => {
    setValue.call(field.element(), value)
    field.element().dispatchEvent(new InputEvent('input', { inputType, bubbles: true }))
  }
  change('12\n30\n', 'insertFromPaste')
  await userEvent.keyboard('{Enter}')
  await expect.element(field).toHaveValue('12 30 ')
  change('12\n', 'insertFromPaste')
  await expect.element(field).toHaveValue('12 ')
  change('12\n ', 'insertLineBreak')
  await expect.element(button('商品 0 数量 12')).toBeVisible()
  expect(JSON.stringify(relay.asked)).not.toContain('1230')
})

test('keys alone lead from cell to cell, in a table that is told as one', async () => {
  const relay = relayWith()
  const { button, page } = await open(relay)
  const cell = button('商品 0 数量 240')
  const table = page.getByRole('table', { name: '六月新品备货' })
  await expect.element(table.getByRole('columnheader', { name: '数量' })).toBeVisible()
  await expect
    .element(table.getByRole('row').nth(1).getByRole('cell').nth(2))
    .toContainElement(cell.element() as HTMLElement)
  ;(cell.element() as HTMLElement).focus()
  await userEvent.keyboard('{Enter}7{Enter}')
  await expect.element(button('商品 0 数量 2407')).toHaveFocus()
  await userEvent.keyboard('{Enter}8{Escape}')
  await expect.element(button('商品 0 数量 2407')).toHaveFocus()
  await userEvent.keyboard('{Enter}{Tab}{Tab}{Enter}')
  await expect.element(page.getByRole('textbox', { name: '上架' })).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(button('商品 0 上架')).toHaveFocus()

  ;(button('1 商品 商品 0').element() as HTMLElement).focus()
  await userEvent.keyboard('{Enter}a{Tab}')
  await expect.element(button('商品 0a 状态 预售')).toHaveFocus()
  await userEvent.keyboard('{Enter}{Escape}{Shift>}{Tab}{/Shift}{Enter}{Shift>}{Tab}{/Shift}')
  await expect.element(page.getByRole('button', { name: '加列' })).toHaveFocus()
})

test('whoever writes goes on in the next cell with Tab, unless that chooses what an input method suggests', async () => {
  const columns = ['名称', '备注'].map((name, ord) => ({ id: name, name, type: 'text', ord }))
  const { button } = await open(relayWith({ columns }, 2))
  await button('1 名称').click()
  const field = document.activeElement!
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', isComposing: true, bubbles: true }))
  expect(document.activeElement).toBe(field)
  await userEvent.keyboard('鞋盒{Tab}二 楼{Tab}雨伞{Tab}{Escape}')
  await expect.element(button('鞋盒 备注 二 楼')).toBeVisible()
  await expect.element(button('雨伞 备注')).toHaveFocus()
})

test('a row that is sorted or filtered away by what was written in it doesn’t take the next cell along', async () => {
  const columns = ['名称', '备注'].map((name, ord) => ({ id: name, name, type: 'text', ord }))
  const rows = Array.from({ length: 60 }, (_, at) => ({
    id: `r${at}`,
    ord: at,
    cells: { 名称: `m${at + 10}` },
  }))
  const views = [{ filter: [], sort: [{ col: '名称', dir: 'asc' }] }]
  const relay = relayWith({ columns, rows, views })
  const { button } = await open(relay)
  await button('1 名称 m10').click()
  await userEvent.keyboard('{Control>}a{/Control}z{Tab}二楼{Tab}')
  await expect
    .poll(() => relay.table.rows.find(({ id }) => id === 'r0')!.cells)
    .toEqual({ 名称: 'z', 备注: '二楼' })
})

test('however quickly Tab is pressed, it leaves out none of the columns that are yet to be drawn', async () => {
  const columns = Array.from({ length: 30 }, (_, ord) => ({
    id: `c${ord}`,
    name: `列${ord}`,
    type: 'text',
    ord,
  }))
  const { button } = await open(relayWith({ columns }))
  await expect.element(button('1 列0')).toBeVisible()
  ;(button('1 列0').element() as HTMLElement).focus()
  for (let column = 1; column < columns.length; column++) {
    const tab = new KeyboardEvent('keydown', { key: 'Tab', bubbles: true, cancelable: true })
    document.activeElement!.dispatchEvent(tab)
  }
  await expect.element(button('1 列29')).toHaveFocus()
})

test('a column or table that could not be deleted stays, and its question says why', async () => {
  const relay = relayWith()
  const { button, onBack, page } = await open(relay)
  await button('数量').click()
  await button('删除列').click()
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('由它计算的列也会没有结果:金额')
  relay.refuse('列还在用')
  await button('删除').click()
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('列还在用')
  await button('取消').click()
  relay.refuse('')
  await button('删除表格').click()
  relay.refuse('现在不行')
  await button('删除', true).click()
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('现在不行')
  expect(onBack).not.toHaveBeenCalled()
  relay.refuse('')
  await button('删除', true).click()
  await expect.poll(() => onBack.mock.calls.length).toBe(1)
})

test('a new column keeps what was written for it until the relay has taken it', async () => {
  const relay = relayWith()
  const { button, page } = await open(relay)
  await button('加列').click()
  await page.getByRole('textbox', { name: '列名' }).fill('渠道')
  await button('下拉').click()
  await page.getByRole('textbox', { name: '下拉' }).click()
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', '门店\r\n网店\r\n')
  const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
  document.activeElement!.dispatchEvent(paste)
  relay.refuse('列太多了')
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('button', { name: '加列' }).click()
  await expect.element(dialog).toHaveTextContent('列太多了')
  relay.refuse('')
  await dialog.getByRole('button', { name: '加列' }).click()
  await expect.element(dialog).not.toBeInTheDocument()
  const config = { options: [{ label: '门店' }, { label: '网店' }] }
  expect(relay.asked.at(-1)).toEqual({ ops: [{ t: 'col.add', name: '渠道', type: 'select', config }] })
})

test('a row that could not be added is added by the button beside the reason, and once', async () => {
  const relay = relayWith({}, 3)
  const { button, page } = await open(relay)
  relay.refuse('现在不行')
  await button('加一行').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('现在不行')
  relay.refuse('')
  await button('重试').click()
  await expect.element(page.getByText('4 行')).toBeVisible()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
  expect(relay.table.rows).toHaveLength(4)
})

test('what is chosen for the look of a cell leaves the rest of it, also what only newer apps know', async () => {
  const relay = relayWith({}, 3)
  const later = { italic: true, strokes: ['top'] }
  relay.table.rows[0]!.styles = { name: later }
  const { button } = await open(relay)
  await button('1 商品 商品 0').click({ button: 'right' })
  await button('加粗').click()
  await button('填充 1').click()
  await expect.poll(() => relay.table.rows[0]!.styles?.name).toEqual({ ...later, bold: true, bg: '#fde8e8' })
})

test('the bar for a name begins anew with each name', async () => {
  const relay = relayWith()
  const { button, page } = await open(relay)
  await button('数量').click()
  await button('重命名').click()
  await expect.element(page.getByRole('textbox', { name: '列名' })).toHaveValue('数量')
  await page.getByRole('button', { name: /^六月新品备货/ }).click()
  const title = page.getByRole('textbox', { name: '表名' })
  await expect.element(title).toHaveValue('六月新品备货')
  await expect.element(title).toHaveFocus()
  await button('确定').click()
  expect(relay.asked).toEqual([])
})

test('a number that a colleague has written meanwhile stays, and the one typed here is told until it is given up', async () => {
  const relay = relayWith({}, 3)
  const { button, page } = await open(relay)
  await button('商品 0 数量 240').click()
  await userEvent.keyboard('7')
  relay.table.rows[0]!.cells = { ...relay.table.rows[0]!.cells, count: 300 }
  relay.tell({ event: 'ops' })
  await expect.element(button('商品 0 数量 300')).toBeInTheDocument()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('2407')
  await button('放弃修改').click()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
  await expect.element(button('商品 0 数量 300')).toBeVisible()
  expect(relay.asked).not.toContainEqual({ ops: [expect.anything()] })
})

/*
 * Tests the buttons for a selection, the movable ends of a picked word and the picking by chips,
 * as a user meets them in a browser. Thread sets up a text with the toolbar that follows the
 * document's selection, and Message a chat message whose word opens the overlay. The rules for
 * length and place are checked directly, without rendering. Since bars and sliders appear and go
 * with a later render, the tests wait or poll for them.
 */
import { type ReactNode, useRef, useState } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { dispatchBack } from '../layers/back.ts'
import { InlineLink } from '../links/InlineLink.tsx'
import { quoteProblem } from './limits.ts'
import { placeToolbar } from './placement.ts'
import { rangeBetween, textNodesOf } from './quotable.ts'
import { SelectionToolbar } from './SelectionToolbar.tsx'
import { TextChipSelector } from './TextChipSelector.tsx'
import { wordSelectionSource } from './WordSelection.ts'
import { WordSelectionOverlay } from './WordSelectionOverlay.tsx'

// The selection belongs to the document, not to the rendered page, so it would otherwise reach the
// next test.
afterEach(() => document.getSelection()?.removeAllRanges())

interface ThreadProps {
  onQuote: (text: string) => void
  onAddResult?: (text: string) => void
  limit?: number
  text?: ReactNode
}

/**
 * Passes on just the text, not the body, and leaves onAddResult undefined when it isn't given, for
 * then the bar must have no button for results. The paragraph "beside" lies outside the quotable
 * body and serves as a place to tap.
 */
function Thread({ onAddResult, onQuote, text = 'alpha beta gamma', limit }: ThreadProps) {
  const thread = useRef<HTMLDivElement>(null)
  return (
    <div ref={thread} style={{ paddingTop: 100 }}>
      <div data-quote-body="assistant">{text}</div>
      <p>beside</p>
      <SelectionToolbar
        thread={thread}
        limit={limit}
        onQuote={(_, quoted) => onQuote(quoted)}
        onAddResult={onAddResult && ((_, result) => onAddResult(result))}
      />
    </div>
  )
}

/**
 * Selects the first occurrence that lies within a single text node. The range is returned too,
 * because Message makes its source from it.
 */
function selectIn(element: Element, text: string) {
  const node = textNodesOf(element).find(({ data }) => data.includes(text))!
  const at = node.data.indexOf(text)
  const range = rangeBetween(node, at, node, at + text.length)
  document.getSelection()!.removeAllRanges()
  document.getSelection()!.addRange(range)
  return range
}

test('what is selected in a text can be quoted, and the selection ends with that', async () => {
  const quoted = vi.fn()
  const page = await render(<Thread onQuote={quoted} />)
  selectIn(page.container, 'beta')
  const bar = page.getByRole('group', { name: '选择文字' })
  await expect.element(bar).toBeVisible()
  // No onAddResult was given, so this button must be missing.
  expect(page.getByRole('button', { name: '加入成果' }).query()).toBeNull()
  await page.getByRole('button', { name: '引用所选文字' }).click()
  expect(quoted.mock.calls).toEqual([['beta']])
  await expect.poll(() => bar.query()).toBeNull()
  // Quoting must also clear the document's selection, not merely hide the bar.
  expect(String(document.getSelection())).toBe('')
})

// The rows name the elements where the selection starts and ends. In the first, the bold text
// begins with the same host as the address, so a plain search for the host would put the address
// in the wrong place. Counted without blanks, 19 letters come before the link, and that finds the
// right one.
test.each([
  ['b', 'i', 'meet.example.com: 七点\n\nhttps://meet.example.com/j/4711?pwd=abc 或会议室见'],
  ['i', 'i', '见'],
])(
  'an address is quoted as it was written, another link by its name: from %s to %s',
  async (from, to, all) => {
    const quoted = vi.fn()
    const address = 'https://meet.example.com/j/4711?pwd=abc'
    const text = (
      <>
        <b>meet.example.com: </b>七点
        <br />
        <br />
        <InlineLink href={address}>{address}</InlineLink> 或
        <InlineLink href="https://meet.example.com/room">会议室</InlineLink>
        <i>见</i>
      </>
    )
    const { container, getByRole } = await render(<Thread onQuote={quoted} text={text} />)
    const quote = () => getByRole('button', { name: '引用所选文字' }).click()
    const ends = [from, to].map((name) => textNodesOf(container.querySelector(name)!)[0]!)
    document.getSelection()!.setBaseAndExtent(ends[0]!, 0, ends[1]!, ends[1]!.length)
    await quote()
    // Part of an address stands for the whole: "example" alone is copied and quoted as the full
    // address.
    selectIn(container.querySelector('a')!, 'example')
    const clipboardData = new DataTransfer()
    // The copy comes before the click, since quoting ends the selection and would leave nothing to
    // copy.
    document.dispatchEvent(new ClipboardEvent('copy', { clipboardData }))
    await quote()
    expect(quoted.mock.calls).toEqual([[all], [address]])
    expect(clipboardData.getData('text/plain')).toBe(address)
  },
)

// A copy carries two forms, and both must keep the rows and the full address: the HTML as table
// cells, the plain text with tabs between cells and a newline between rows.
test('rows with addresses are copied as a table', async () => {
  const address = 'https://example.com/tea'
  const table = (
    <table>
      <tbody>
        <tr>
          <td>纸箱</td>
          <td>100</td>
        </tr>
        <tr>
          <td>茶</td>
          <td>
            <InlineLink href={address}>{address}</InlineLink>
          </td>
        </tr>
      </tbody>
    </table>
  )
  const { container } = await render(<Thread onQuote={() => {}} text={table} />)
  const nodes = textNodesOf(container.querySelector('table')!)
  // From the first text node to the end of the last, so every cell is covered.
  document.getSelection()!.setBaseAndExtent(nodes[0]!, 0, nodes.at(-1)!, nodes.at(-1)!.length)
  const clipboardData = new DataTransfer()
  document.dispatchEvent(new ClipboardEvent('copy', { clipboardData }))
  const pasted = new DOMParser().parseFromString(clipboardData.getData('text/html'), 'text/html')
  expect(
    [...pasted.querySelectorAll('tr')].map((row) => [...row.cells].map((cell) => cell.textContent)),
  ).toEqual([
    ['纸箱', '100'],
    ['茶', address],
  ])
  expect(clipboardData.getData('text/plain')).toBe(`纸箱\t100\n茶\t${address}`)
})

test('Back, Escape and a tap beside the text end a selection', async () => {
  const page = await render(<Thread onQuote={() => {}} />)
  const bar = page.getByRole('group', { name: '选择文字' })
  // Kept as functions, because each may run only after a new selection has brought the bar back.
  const ways = [
    () => expect(dispatchBack()).toBe(true),
    () => userEvent.keyboard('{Escape}'),
    () => page.getByText('beside').click(),
  ]
  for (const end of ways) {
    selectIn(page.container, 'beta')
    await expect.element(bar).toBeVisible()
    await end()
    await expect.poll(() => bar.query()).toBeNull()
    expect(String(document.getSelection())).toBe('')
  }
  // With no selection left nothing takes Back any more; true here would mean that a closed bar
  // still listens.
  expect(dispatchBack()).toBe(false)
})

// Four characters against a limit of 3: the message names the limit, and the quote button is
// disabled. Results have a limit of their own, so that button still works.
test('too much to quote is told, and can still become a result', async () => {
  const result = vi.fn()
  const page = await render(<Thread onQuote={() => {}} onAddResult={result} limit={3} text="一二三四" />)
  selectIn(page.container, '一二三四')
  await expect.element(page.getByText('请缩短选区，引用上限为 3 字')).toBeVisible()
  await expect.element(page.getByRole('button', { name: '引用所选文字' })).toBeDisabled()
  await page.getByRole('button', { name: '加入成果' }).click()
  expect(result.mock.calls).toEqual([['一二三四']])
})

// With a limit, code points count: 119 characters and an emoji make 120, though they are 121
// UTF-16 units. Without one, the rule for assistants counts UTF-16 units up to 200. The last
// column is the limit that the message names, or undefined if the quote is allowed.
test.each([
  ['120 characters, one an emoji', `${'字'.repeat(119)}😀`, 120, undefined],
  ['121 characters', '字'.repeat(121), 120, 120],
  ['200 for an assistant', 'a'.repeat(200), undefined, undefined],
  ['201 for an assistant', 'a'.repeat(201), undefined, 200],
])('a quote of %s', (_, text, limit, told) => expect(quoteProblem(text, limit)?.n).toBe(told))

// Only a line that is exactly "---" is refused; the same dashes within a line are text.
test("the separator of quotes can't be quoted to an assistant", () => {
  expect(quoteProblem('a\n---\nb')?.text).toMatch('分隔线')
  expect(quoteProblem('a --- b')).toBeUndefined()
})

test('the buttons stand above the text, else below, and never outside', () => {
  const room = { thread: { top: 0, bottom: 600 }, view: { top: 0, bottom: 600 }, width: 390 }
  const at = (top: number, left = 0) => placeToolbar({ top, bottom: top + 20, left }, room, 300)
  // 56 pixels are just enough above: 56 - 52 gives 4. At 55 the bar goes below, at the bottom edge
  // 75 + 32 = 107. At -30 the text ends above the view, at 601 it begins under it, and there is no
  // place. A left edge of 0 is moved to 8.
  expect([at(56), at(55), at(-30), at(601)]).toEqual([
    { x: 8, y: 4, isAbove: true },
    { x: 8, y: 107, isAbove: false },
    undefined,
    undefined,
  ])
  // A bar of 300 in a window of 390 can begin at 90 at most.
  expect(at(300, 380)?.x).toBe(90)
})

/**
 * The overlay is mounted only after a click, when the thread's ref is filled, as it must be. The
 * number 5 given to the source has to match data-seq on the element around the body, or the
 * selection would close at once.
 */
function Message({ onQuote, text = 'now' }: { onQuote: (text: string) => void; text?: string }) {
  const thread = useRef<HTMLDivElement>(null)
  const body = useRef<HTMLDivElement>(null)
  const [isOpen, setOpen] = useState(false)
  const [source, setSource] = useState<ReturnType<typeof wordSelectionSource>>()
  const pick = () => {
    setSource(wordSelectionSource(body.current!, selectIn(body.current!, 'first'), 5, 'scope'))
    setOpen(true)
  }
  return (
    <div ref={thread} style={{ paddingTop: 100 }}>
      <div data-seq="5">
        <div ref={body} data-quote-body="im">
          the first <InlineLink href="https://a.example/x">draft</InlineLink> {text}
        </div>
      </div>
      <button type="button" onClick={pick}>
        pick
      </button>
      {isOpen && source && (
        <WordSelectionOverlay
          source={source}
          thread={thread}
          onClose={() => setOpen(false)}
          onQuote={(_, quoted) => onQuote(quoted)}
        />
      )}
    </div>
  )
}

test('the ends of a picked word can be moved, and take a link whole', async () => {
  const quoted = vi.fn()
  const page = await render(<Message onQuote={quoted} />)
  await page.getByRole('button', { name: 'pick' }).click()
  const end = page.getByRole('slider', { name: '调整选区终点' })
  await expect.element(end).toHaveAttribute('aria-valuetext', 'first')
  end.element().focus()
  // The end starts at character 9. The first step takes the blank at 10; the second, 11, falls
  // inside the link, so the end jumps behind it.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}')
  await expect.element(end).toHaveAttribute('aria-valuetext', 'first https://a.example/x')
  // Two more steps take the blank after the link and the "n" of "now".
  await userEvent.keyboard('{ArrowRight}{ArrowRight}')
  await expect.element(end).toHaveAttribute('aria-valuetext', 'first https://a.example/x n')
  await page.getByRole('button', { name: '引用所选文字' }).click()
  expect(quoted.mock.calls).toEqual([['first https://a.example/x n']])
  // The overlay asks to be closed after any action, so the slider goes too.
  expect(end.query()).toBeNull()
})

test('a message that changes under the selection ends it', async () => {
  const page = await render(<Message onQuote={() => {}} />)
  await page.getByRole('button', { name: 'pick' }).click()
  const end = page.getByRole('slider', { name: '调整选区终点' })
  await expect.element(end).toBeInTheDocument()
  // The observer on the thread watches this attribute. 6 no longer matches the source's 5, so the
  // update closes the selection.
  page.container.querySelector<HTMLElement>('[data-seq]')!.dataset.seq = '6'
  await expect.poll(() => end.query()).toBeNull()
})

test('words are picked one by one or in one go, and joined as they stand', async () => {
  const copied = vi.fn()
  const page = await render(<TextChipSelector text="one two three 四五" onCopy={copied} onClose={() => {}} />)
  const copy = page.getByRole('button', { name: '复制' })
  await expect.element(copy).toBeDisabled()
  const chip = (name: string) => page.getByRole('button', { name, exact: true })
  await chip('one').click()
  await chip('three').click()
  await copy.click()
  // "two" was not picked and leaves no trace; the others are joined with one blank.
  expect(copied).toHaveBeenLastCalledWith('one three')
  // This drag begins on a chip that is already picked, and the hint to tap or drag is expected
  // afterwards.
  await userEvent.dragAndDrop(chip('one'), chip('three'))
  await expect.element(page.getByText('点按或拖过芯片来选择')).toBeVisible()
  await page.getByRole('button', { name: '全选' }).click()
  await copy.click()
  // The blanks of the text itself are kept when everything is picked.
  expect(copied).toHaveBeenLastCalledWith('one two three 四五')
  await expect.element(page.getByRole('button', { name: '清空' })).toBeVisible()
})

/*
 * Runs the document editor in a browser against a relay faked in memory, and checks both what
 * stands on the page and which operations were sent. `openDoc` stubs `fetch`, renders the editor
 * and hands back ways to read its fields and to write as somebody else. What is typed goes from
 * the editor into the stub, which records the operations and applies them to its blocks, so that a
 * later read of the document returns them. A colleague's change takes the other way: into the
 * blocks first, then to the editor as an event. Saving takes time, so tests poll for what must
 * come and wait a full second where nothing may come.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { resumeWriting } from '../resumeWriting.ts'
import { unsentWritingKey } from '../shared/unsentWriting.ts'
import { CloudDocEditor } from './CloudDocEditor.tsx'
import type { CloudDocOp } from './cloudDoc.ts'
import type { RichTextNode } from './richText.ts'

// Unsent writing is kept in `localStorage` under a key made from the user's name, and nearly all
// tests write as `me`. What one test left unsent would otherwise be found by the next.
beforeEach(() => localStorage.clear())
afterEach(() => vi.unstubAllGlobals())

const text = (words: string, look: object = {}): RichTextNode => ({ type: 'text', text: words, ...look })
const paragraph = (...content: RichTextNode[]): RichTextNode => ({ type: 'paragraph', content })
/**
 * Leaving `checked` out and passing `false` differ: `item('剪彩')` is a plain list item without
 * `attrs`, `item('赠品', false)` a task that isn't ticked.
 */
const item = (words: string, checked?: boolean): RichTextNode => ({
  type: checked === undefined ? 'listItem' : 'taskItem',
  ...(checked !== undefined && { attrs: { checked } }),
  content: [paragraph(text(words))],
})

/**
 * The blocks get their ids by position, `b0` for the heading to `b5` for the chart. Just the
 * heading, the paragraph and the code count as text boxes, which is why `texts()` leaves the lists
 * out.
 */
const usual = [
  { type: 'heading', attrs: { level: 1 }, content: [text('开业前一周')] },
  paragraph(text('开门', { marks: [{ type: 'bold' }] }), text('迎客')),
  { type: 'taskList', content: [item('赠品', false), item('联网', true)] },
  { type: 'bulletList', content: [item('剪彩'), item('补货')] },
  { type: 'codeBlock', content: [text('ls')] },
  { type: 'chart' },
]

/**
 * Gives each opened document an id of its own. `cloudDocs` is one store for the whole module, and
 * the stub tells late requests of an earlier document by their id.
 */
let opened = 0

/** A relay with one document, which somebody else can write in as well. */
async function openDoc(contents: readonly RichTextNode[] = usual, role = 'editor') {
  // What the relay holds, replaced or changed by the operations below. The array isn't kept in
  // reading order, since added blocks go to its end; `ord` alone tells the place.
  let blocks = contents.map((content, ord) => ({ id: `b${ord}`, ord, kind: content.type, content }))
  const sent: CloudDocOp[][] = []
  const id = `d${++opened}`
  // An address without a document in it falls back to `id` and so is answered as well; a 404 goes
  // to other documents only.
  vi.stubGlobal('fetch', async (url: string, init: RequestInit = {}) => {
    // The documents of earlier tests may still have something to send.
    if ((/\/docs\/([^/?]+)/.exec(url)?.[1] ?? id) !== id) return new Response(null, { status: 404 })
    // Reads have no body and news of presence has no `ops`, so both end up with an empty list and
    // leave no trace in `sent`.
    const { ops = [] } = (init.body ? JSON.parse(String(init.body)) : {}) as { ops?: CloudDocOp[] }
    // One entry for each request, not for each operation. Tests that look at single operations
    // flatten it first.
    if (ops.length > 0) sent.push(ops)
    for (const op of ops) {
      // A set for a block that is gone throws here, and the editor sees that as a failed request.
      if (op.t === 'block.set') blocks.find(({ id }) => id === op.block)!.content = op.content
      if (op.t === 'block.del') blocks = blocks.filter(({ id }) => id !== op.block)
      if (op.t === 'block.add') {
        const at = blocks.findIndex(({ id }) => id === op.after)
        // Half a step puts the new block between two old ones: after `b1` it gets 1.5, before `b2`
        // with 2. Without a known `after` it gets 99 and comes last.
        const ord = at < 0 ? 99 : blocks[at]!.ord + 0.5
        blocks.push({ id: op.id, ord, kind: op.kind, content: op.content })
      }
    }
    // The pattern ends at the id, so `/app/docs/d1` returns the document while `/app/docs/d1/ops`
    // gets an empty object.
    const isDoc = /\/app\/docs\/[^/]+$/.test(url)
    return new Response(JSON.stringify(isDoc ? { title: '筹备', role, blocks } : {}))
  })
  // Does nothing until the editor subscribes through `onDocs`. `tell` and `setBlock` look the
  // variable up when they are called, so they reach the listener that was set since.
  let hear = (_: object) => {}
  const ctl = {
    account: '',
    username: 'me',
    httpAuth: () => ({ base: 'https://relay.example.org', token: 't' }),
    onDocs: (listener: typeof hear) => {
      hear = listener
      return () => {}
    },
    onTables: () => () => {},
    onImStatus: () => () => {},
    onLinkRestored: () => () => {},
    onPrimaryChanged: () => () => {},
  }
  const screen = await render(<CloudDocEditor ctl={ctl as never} id={id} onBack={() => {}} />)
  // The title comes from the relay, so once it is visible the document has been loaded and the
  // test can begin.
  await expect.element(screen.getByText('筹备')).toBeVisible()
  return {
    screen,
    sent,
    field: (words: string) => screen.getByRole('textbox').filter({ hasText: words }),
    texts: () =>
      screen
        .getByRole('textbox')
        .elements()
        .map(({ textContent }) => textContent),
    tell: (event: object) => hear({ doc: id, ...event }),
    // Writes as a colleague would. The content changes before the event is told, so that whoever
    // reads again because of it gets the new one. `at` counts in the array above, not on the page.
    setBlock: (at: number, content: RichTextNode) => {
      blocks[at]!.content = content
      hear({ doc: id, event: 'ops' })
    },
  }
}

/**
 * That nothing was sent can't be polled for, only waited out. At the end of a test it also lets
 * the last writing go out while its own stub is still there.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve, 1000))
/**
 * Text with marks is drawn in a span and plain text as a bare text node. The caret has to go into
 * the text node in both cases, for the offset counts characters there.
 */
const caretAfter = (element: Element, node = 0) => {
  const run = element.childNodes[node]!
  getSelection()!.collapse(run.firstChild ?? run, run.textContent!.length)
}

test('Enter begins a paragraph at once, and what is typed then stands there', async () => {
  const { field, sent, texts } = await openDoc()
  await userEvent.click(field('迎客'))
  await userEvent.keyboard('{End}！{Enter}第二段')
  expect(texts()).toEqual(['开业前一周', '开门迎客！', '第二段', 'ls'])
  await expect
    .poll(() => sent.at(-1))
    .toMatchObject([{ t: 'block.set', content: { content: [{ text: '第二段' }] } }])
  // The bold run stays as it was and the new sign joins the plain one. The paragraph is added
  // empty, and its words follow in a set of their own.
  expect(sent.flat().slice(0, 2)).toMatchObject([
    {
      t: 'block.set',
      block: 'b1',
      content: { content: [{ text: '开门', marks: [{}] }, { text: '迎客！' }] },
    },
    { t: 'block.add', after: 'b1', content: { type: 'paragraph' } },
  ])
  // By now the relay has answered with its own order, in which the new paragraph must still stand
  // third.
  await settled()
  expect(texts()).toEqual(['开业前一周', '开门迎客！', '第二段', 'ls'])
})

test('the arrows lead through the whole document, up and down in their column', async () => {
  const { field, texts } = await openDoc([
    paragraph(text('第一段话')),
    { type: 'taskList', content: [item('赠品', false)] },
    paragraph(text('第二段话')),
    paragraph(),
  ])
  await userEvent.click(field('第一段'))
  getSelection()!.collapse(field('第一段').element().firstChild, 2)
  // From column 2 the caret passes over the task list, which is no text box, and lands in column 2
  // of the next paragraph.
  await userEvent.keyboard('{ArrowDown}，')
  expect(texts()).toEqual(['第一段话', '第二，段话', ''])
  // The first step left goes before 末, the second out of that paragraph to the end of the one
  // above. Going up from there, the column lies beyond the shorter line, so 始 comes at its end.
  await userEvent.keyboard('{ArrowDown}末{ArrowLeft}{ArrowLeft}。{ArrowUp}始')
  expect(texts()).toEqual(['第一段话始', '第二，段话。', '末'])
  await userEvent.keyboard('{ArrowRight}然')
  expect(texts()).toEqual(['第一段话始', '然第二，段话。', '末'])
  // Up from the second line of a field stays in that field: 底 has to stand before the line break.
  await userEvent.keyboard('{ArrowDown}{Shift>}{Enter}{/Shift}{ArrowUp}底')
  expect(texts()[2]).toMatch(/^.*底.*\n$/)
  await settled()
})

test('what was typed can be undone, and then done again, from another paragraph too', async () => {
  const { field, screen, sent, texts } = await openDoc([paragraph(), paragraph(text('乙'))])
  await userEvent.click(screen.getByRole('textbox').first())
  await userEvent.keyboard('甲')
  await userEvent.click(field('乙'))
  // Lets 甲 be sent first, so that undoing it has to send a change again and can't just drop what
  // was waiting.
  await settled()
  await userEvent.keyboard('{Control>}z{/Control}')
  await expect.poll(texts).toEqual(['', '乙'])
  await expect.poll(() => sent.at(-1)).toMatchObject([{ block: 'b0', content: { content: [] } }])
  await userEvent.keyboard('{Control>}{Shift>}z{/Shift}{/Control}')
  await expect.poll(texts).toEqual(['甲', '乙'])
  await expect.poll(() => sent.at(-1)).toMatchObject([{ block: 'b0', content: { content: [text('甲')] } }])
})

test('what can no longer be undone is not done a second time', async () => {
  const { field, screen, setBlock, texts } = await openDoc([paragraph(), paragraph()])
  // Three presses each way are more than there may be steps, so the surplus ones must do no harm
  // either.
  const undoAndRedo = async () => {
    await userEvent.keyboard('{Control>}zzz{/Control}')
    await userEvent.keyboard('{Control>}{Shift>}zzz{/Shift}{/Control}')
  }
  await userEvent.click(screen.getByRole('textbox').first())
  await userEvent.keyboard('甲{Shift>}{Enter}{/Shift}乙')
  await undoAndRedo()
  expect(texts()).toEqual(['甲\n乙', ''])
  await userEvent.click(screen.getByRole('textbox').last())
  await userEvent.keyboard('丙')
  await settled()
  // This draws the field anew, in nodes other than those in which 丙 was typed. Were the browser's
  // redo to put the old ones back, 丙 would stand there twice.
  setBlock(1, paragraph(text('丁丙')))
  await expect.element(field('丁丙')).toBeVisible()
  await undoAndRedo()
  expect(texts()).toEqual(['甲\n乙', '丁丙'])
  await settled()
})

test('in code Enter begins a line', async () => {
  const { field, sent } = await openDoc([{ type: 'codeBlock', content: [text('ls')] }])
  await userEvent.click(field('ls'))
  // Gives the runs of text for each operation in the last request. A deletion has no `content`,
  // hence the check.
  const lastSent = () => sent.at(-1)?.map((op) => 'content' in op && op.content.content)
  await userEvent.keyboard('{End}{Enter}')
  await expect.poll(lastSent).toEqual([[text('ls\n')]])
  await userEvent.keyboard('pwd{Enter}{Enter}cd')
  await expect.poll(lastSent).toEqual([[text('ls\npwd\n\ncd')]])
})

test('Backspace deletes what is empty, but never the last block nor what the held key has emptied', async () => {
  const { field, sent, texts } = await openDoc([paragraph(text('甲')), paragraph(text('乙'))])
  await userEvent.click(field('乙'))
  await userEvent.keyboard('{End}{Backspace}')
  // A dispatched event has no effect of its own in the browser, so only the editor's handling of a
  // repeated key is tried here.
  const held = { key: 'Backspace', repeat: true, bubbles: true, cancelable: true }
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', held))
  expect(texts()).toEqual(['甲', ''])
  await settled()
  await userEvent.keyboard('{Backspace}')
  await expect.poll(texts).toEqual(['甲'])
  await expect.element(field('甲')).toHaveFocus()
  // This one takes 甲 away, which shows that the caret came to the end of the text. The next finds
  // the last block empty and has to leave it.
  await userEvent.keyboard('{Backspace}')
  await settled()
  await userEvent.keyboard('{Backspace}')
  await settled()
  expect(texts()).toEqual([''])
  expect(sent.flat().filter(({ t }) => t === 'block.del')).toHaveLength(1)
})

test('a field that nobody writes in follows the others, with the caret in its place, and sends nothing', async () => {
  const { field, screen, sent, setBlock, tell } = await openDoc()
  await userEvent.click(field('迎客'))
  caretAfter(field('迎客').element(), 0)
  setBlock(1, paragraph(text('周六'), text('开门迎客')))
  tell({ event: 'presence', username: 'lin', block: 'b1' })
  await expect.element(field('周六开门迎客')).toHaveFocus()
  await expect.element(screen.getByText('lin')).toBeVisible()
  await userEvent.click(field('ls'))
  await settled()
  expect(sent).toEqual([])
  await userEvent.click(field('周六'))
  caretAfter(field('周六').element(), 0)
  // One character comes in before the caret, so it must move from 2 to 3; the comma then stands
  // after 下周六 and not within it.
  setBlock(1, paragraph(text('下周六开门迎客')))
  await expect.element(field('下周六')).toBeVisible()
  await userEvent.keyboard('，')
  await settled()
  expect(sent).toMatchObject([[{ content: { content: [{ text: '下周六，开门迎客' }] } }]])
})

test('half a word of an input method is kept but not sent, and the Enter that ends it begins no paragraph', async () => {
  const { field, sent, setBlock, texts } = await openDoc([paragraph(text('甲'))])
  await userEvent.click(field('甲'))
  const element = field('甲').element() as HTMLElement
  const compose = (type: string) => element.dispatchEvent(new CompositionEvent(type, { bubbles: true }))
  compose('compositionstart')
  document.execCommand('insertText', false, 'yi')
  await settled()
  expect(sent).toEqual([])
  // Though not sent, the half word is already stored, so it isn't lost if the window closes.
  expect(Object.values(localStorage).join()).toContain('yi')
  // The field belongs to the input method, whatever a colleague writes there.
  const written = element.textContent
  setBlock(0, paragraph(text('你甲')))
  await settled()
  expect(element.textContent).toBe(written)
  // The same event is sent twice, here while composing and later without, and only the second may
  // begin a paragraph.
  const enter = { inputType: 'insertLineBreak', isComposing: true, bubbles: true, cancelable: true }
  element.dispatchEvent(new InputEvent('beforeinput', enter))
  compose('compositionend')
  await settled()
  // The pattern leaves open on which side of 甲 the click had put the caret; it asks that both
  // people's words are there.
  expect(texts()).toEqual([expect.stringMatching(/你.*yi/)])
  expect(sent).toHaveLength(1)

  // As from keyboards that tell of no Enter key.
  element.dispatchEvent(new InputEvent('beforeinput', { ...enter, isComposing: false }))
  await expect.poll(texts).toHaveLength(2)
  await settled()
})

test('tasks are ticked, and lists are written line by line; turned down, they are as before', async () => {
  const { screen, sent } = await openDoc()
  await userEvent.click(screen.getByRole('button', { name: '赠品' }))
  await expect.element(screen.getByRole('button', { name: '赠品' })).toHaveAttribute('aria-pressed', 'true')
  await userEvent.click(screen.getByRole('button', { name: '剪彩' }))
  const lines = screen.getByRole('textbox', { name: '列表' })
  await userEvent.fill(lines, '剪彩\n合影\n补货')
  // A tap on the list that is being written changes nothing about that.
  await userEvent.click(screen.getByRole('button', { name: '合影' }))
  await userEvent.click(screen.getByRole('button', { name: '取消' }))
  await expect.element(screen.getByText('合影')).not.toBeInTheDocument()
  await settled()
  // The one request is the tick from the beginning; what was typed and then cancelled has sent
  // nothing.
  expect(sent).toHaveLength(1)
  await userEvent.click(screen.getByRole('button', { name: '剪彩' }))
  await userEvent.fill(lines, '剪彩\n合影\n补货')
  await userEvent.click(screen.getByRole('button', { name: '确定' }))
  await settled()
  // 剪彩 and 补货 are the lines that both texts begin and end with, so their items stay as they were
  // and only the middle one is new.
  expect(sent[1]).toMatchObject([{ content: { content: [item('剪彩'), {}, item('补货')] } }])
})

test('whoever goes on to another list writes in that one at once', async () => {
  const { screen } = await openDoc([
    { type: 'bulletList', content: [item('剪彩')] },
    { type: 'orderedList', content: [item('补货')] },
  ])
  const lines = screen.getByRole('textbox', { name: '列表' })
  for (const words of ['剪彩', '补货']) {
    await userEvent.click(screen.getByRole('button', { name: words }))
    await expect.element(lines).toHaveValue(words)
    await expect.element(lines).toHaveFocus()
  }
  // Typed without another click, so it shows that the caret already stood at the end of the second
  // list.
  await userEvent.keyboard('！')
  await expect.element(screen.getByRole('button', { name: '补货！' })).toBeVisible()
  await expect.element(screen.getByRole('button', { name: '剪彩' })).toBeVisible()
})

test('who may only read can change nothing, and sees what this app can not write too', async () => {
  const { screen, sent } = await openDoc(usual, 'viewer')
  expect(screen.getByRole('textbox').elements()).toEqual([])
  await expect.element(screen.getByRole('button', { name: '赠品' })).toBeDisabled()
  await expect.element(screen.getByText('这部分内容请在电脑上查看')).toBeVisible()
  await expect.element(screen.getByText('点此添加段落')).not.toBeInTheDocument()
  expect(sent).toEqual([])
})

test('what another window leaves when it is closed is sent, though nobody has opened a document here', async () => {
  const sent: string[] = []
  vi.stubGlobal('fetch', async (url: string, { body }: RequestInit = {}) => {
    if (url.endsWith('/docs/left/ops')) sent.push(String(body))
    return new Response(JSON.stringify({ title: '', role: 'editor', blocks: [] }))
  })
  const follow = () => () => {}
  const ctl = {
    account: '',
    username: 'two-windows',
    httpAuth: () => ({ base: 'https://relay.example.org', token: 't' }),
    onImStatus: follow,
    onLinkRestored: follow,
  }
  // Has to come before the storage event, as no editor is rendered here that could listen for it.
  await resumeWriting(ctl as never)
  const key = unsentWritingKey('two-windows')
  const op = { t: 'block.add', id: 'n', kind: 'paragraph', content: paragraph(text('没发出去的')) }
  localStorage.setItem(key, JSON.stringify([['/app/docs/left closed', { ops: [op] }]]))
  // Browsers tell of a change in storage only to other windows, so the test has to dispatch the
  // event itself.
  dispatchEvent(new StorageEvent('storage', { storageArea: localStorage, key }))
  await expect.poll(() => sent).toEqual([expect.stringContaining('没发出去的')])
})

test('a list that goes on begins with its number', async () => {
  const list = { type: 'orderedList', attrs: { start: 301 }, content: [item('张三'), item('李四')] }
  const { screen } = await openDoc([list])
  const first = screen.getByText('张三', { exact: true }).element()
  // One less than `start`, which leaves it to the first item to count up to 301.
  expect(getComputedStyle(first.parentElement!).counterReset).toBe('item 300')
})

test('whoever comes back from another field writes on where they were', async () => {
  const { field, texts } = await openDoc([paragraph(text('早上'), text('碰头')), paragraph(text('散会'))])
  await userEvent.click(field('碰头'))
  await userEvent.keyboard('{End}见{ArrowLeft}')
  const element = field('碰头').element() as HTMLElement
  const other = document.body.appendChild(document.createElement('input'))
  other.focus()
  // `focus()` says nothing about a place in the text. That 再 lands before 见 shows that the caret
  // was put back where the arrow had left it.
  element.focus()
  other.remove()
  await userEvent.keyboard('再')
  expect(texts()).toEqual(['早上碰头再见', '散会'])
  await settled()
})

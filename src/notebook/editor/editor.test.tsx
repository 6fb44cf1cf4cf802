import { type Ref, useState } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { everydayTexts } from '#shared/text/gallery/everydayTexts.ts'
import { announce } from '#ui/announce.ts'
import type { EditorHandle, NotebookEditorProps } from './editorProps.ts'
import { NotebookEditor } from './NotebookEditor.tsx'

setLocale('zh')
vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))

const pixel =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

const titles = [
  { title: '周末排班', folder: '工作/例会' },
  { title: 'a|b', folder: '' },
  { title: '排班的三条底线', folder: '工作' },
]

type Given = Omit<NotebookEditorProps, 'barPlace'>

/** A page as the notebook has it. */
function Page(given: Given) {
  const [place, setPlace] = useState<Element | null>(null)
  return (
    <div style={{ padding: 20, minHeight: 800, position: 'relative' }}>
      <NotebookEditor {...given} barPlace={place} />
      <div ref={setPlace} style={{ position: 'absolute', inset: 0, pointerEvents: 'none' }} />
    </div>
  )
}

async function openNote(markdown = '', load = async () => pixel) {
  const ref: Ref<EditorHandle> = { current: null }
  const heard = {
    onChange: vi.fn<Given['onChange']>(),
    onVisitLink: vi.fn<Given['onVisitLink']>(),
    onHistoryChange: vi.fn<Given['onHistoryChange']>(),
  }
  const store = vi.fn<Given['pictures']['store']>()
  const usual: Given = {
    ref,
    noteKey: 'a',
    externalVersion: 0,
    markdown,
    linkTitles: () => titles,
    pictures: { pick: async () => undefined, store, load, awaited: new Set() },
    ...heard,
  }
  const screen = await render(<Page {...usual} />)
  const text = page.getByRole('textbox', { name: '笔记正文' })
  return {
    ...heard,
    store,
    text,
    written: () => heard.onChange.mock.lastCall?.[0] ?? markdown,
    change: (changes: Partial<Given>) => screen.rerender(<Page {...usual} {...changes} />),
    close: screen.unmount,
    handle: () => ref.current!,
    /** Writes behind the last letter. */
    write: async (words: string) => {
      await text.click()
      await userEvent.keyboard('{Control>}{End}{/Control}')
      await type(words)
    },
  }
}

const keys = {
  '↵': '{Enter}',
  '⇧': '{Shift>}{Enter}{/Shift}',
  '⌫': '{Backspace}',
  '⇥': '{Tab}',
  '↓': '{ArrowDown}',
  '↑': '{ArrowUp}',
  '⎋': '{Escape}',
  '[': '[[',
  '{': '{{',
}

const type = (words: string) =>
  userEvent.keyboard(words.replace(/[↵⇧⌫⇥↓↑⎋[{]/g, (key) => keys[key as keyof typeof keys]))

test.each([
  ['a heading', '', '## a↵b', '## a\n\nb'],
  ['a list and its end', '', '- a↵b↵↵c', '- a\n- b\n\nc'],
  ['a deeper item', '', '1. a↵⇥b', '1. a\n  1. b'],
  ['tasks', '', '[] a↵b', '- [ ] a\n- [ ] b'],
  ['tasks out of a list', '', '- [x] a', '- [x] a'],
  ['a quote', '', '> a⇧b', '> a\n> b'],
  ['code and its end', '', '```js a↵↵↵b', '```js\na\n```\n\nb'],
  ['a rule', '', 'a↵---b', 'a\n\n---\n\nb'],
  ['signs around words', '', '**a** *b* ~~c~~ `d` e', '**a** *b* ~~c~~ `d` e'],
  ['a link to a note', '', '[[A|b]]c', '[[A|b]]c'],
  ['no link within code', '', '`[[A]]', '`[[A]]'],
  ['an address', '', 'https://a.example/b, c', 'https://a.example/b, c'],
  ['a line break in a list', '- a', '⇧b', '- a\n- b'],
  ['the form of a line taken away', '# a\n- b', '⌫⌫c', '# a\n\nc'],
  ['a block from the menu', 'a', '↵/h2↵b', 'a\n\n## b'],
  ['another block from the menu', '', '/h↓↵b', '## b'],
  ['a task in Chinese', '', '/待办↵看 a[[排↵和↵急', '- [ ] 看 a[[周末排班]] 和\n- [ ] 急'],
  ['an item in Chinese', '', '- 看 a↵急b', '- 看 a\n- 急b'],
  ['a line that becomes a heading', 'a\nb', ' /h1↵', 'a\n\n# b '],
  ['no menu', '', 'a/h2↵b', 'a/h2\n\nb'],
  ['a menu that was closed', '', '/h⎋2↵b', '/h2\n\nb'],
  ['a link from the menu', '', '[[排班↓↵!', '[[排班的三条底线]] !'],
  ['a link to a new note', '', '[[排↑↵', '[[排]] '],
])('typing makes %s', async (_, markdown, words, result) => {
  const note = await openNote(markdown)
  await note.write(words)
  await expect.poll(note.written).toBe(result)
})

test('whoever doesn’t see a menu hears what Enter would put there', async () => {
  const note = await openNote()
  await note.write('[[排班↓')
  await expect.poll(() => vi.mocked(announce).mock.lastCall).toEqual(['选择要关联的笔记 · 排班的三条底线'])
})

test.each([
  ['一级标题', 'a\nb\nc', 'a\n\n# b\n\nc', 'a\n\nb\n\nc'],
  ['加粗', 'a\nb\nc', 'a\n**b**\nc', 'a\nb\nc'],
  ['行内代码', 'a\nb\nc', 'a\n`b`\nc', 'a\nb\nc'],
  ['待办清单', '- a\n- b\n- c', '- [ ] a\n- [ ] b\n- [ ] c', '- [ ] a\n\nb\n\n- [ ] c'],
  ['有序列表', 'a\nb\nc', 'a\n\n1. b\n\nc', 'a\n\nb\n\nc'],
  ['引用', '- a\n- b\n- c', '> - a\n> - b\n> - c', '- a\n- b\n- c'],
  ['代码块', '- a\n- b\n- c', '- a\n\n```\nb\n```\n\n- c', '- a\n\nb\n\n- c'],
])('%s is switched on and off', async (name, markdown, on, off) => {
  const note = await openNote(markdown)
  await note.text.click()
  await userEvent.keyboard('{Control>}{End}{/Control}{ArrowUp}{Home}{Shift>}{End}{/Shift}')
  const button = page.getByRole('button', { name })
  await button.click()
  await expect.poll(note.written).toBe(on)
  await expect.element(button).toHaveAttribute('aria-pressed', 'true')
  await button.click()
  await expect.poll(note.written).toBe(off)
  await userEvent.keyboard('{Control>}zz{/Control}')
  await expect.poll(note.written).toBe(markdown)
})

test('another note begins with a history of its own; a text that is only echoed changes nothing', async () => {
  const note = await openNote('secret')
  expect(note.onHistoryChange).toHaveBeenLastCalledWith({ canUndo: false, canRedo: false })
  await note.write('!')
  expect(note.onHistoryChange).toHaveBeenLastCalledWith({ canUndo: true, canRedo: false })
  await note.change({ markdown: 'echo' })
  await expect.element(note.text).toHaveTextContent('secret!')
  await note.change({ noteKey: 'b', markdown: 'plain' })
  await expect.element(note.text).toHaveTextContent('plain')
  expect(note.onHistoryChange).toHaveBeenLastCalledWith({ canUndo: false, canRedo: false })
  await note.text.click()
  await userEvent.keyboard('{Control>}z{/Control}')
  note.handle().undo()
  await expect.element(note.text).toHaveTextContent('plain')
  expect(note.onChange).toHaveBeenCalledOnce()
})

/** What was copied or dragged from elsewhere. */
function carried({ text = '', html = '', file }: { text?: string; html?: string; file?: File }) {
  const data = new DataTransfer()
  if (text) data.setData('text/plain', text)
  if (html) data.setData('text/html', html)
  if (file) data.items.add(file)
  return data
}

const paste = (clipboardData: DataTransfer) =>
  document.activeElement!.dispatchEvent(
    new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
  )

test.each(everydayTexts)('%j stays as it was typed, and as it was pasted', async (text) => {
  const note = await openNote()
  await note.write(text.replaceAll('\n', '⇧'))
  await expect.poll(note.written).toBe(text)
  await note.change({ noteKey: 'b', markdown: '' })
  await note.text.click()
  note.onChange.mockClear()
  paste(carried({ text }))
  await expect.poll(() => note.onChange.mock.lastCall?.[0]).toBe(text)
})

test.each([
  ['text is read as markdown', { text: 'b\r\n\r\n- c\n- d' }, 'ab\n\n- c\n- d'],
  [
    'a formatted list',
    { html: '<ul><li>b<br>c</li><li><p>d</p><ol><li>e</li></ol></li></ul>' },
    'a\n\n- b\n- c\n- d\n  1. e',
  ],
  [
    'a link with brackets',
    { html: 'b<a href="https://x.example/y_(z)">[1]</a>' },
    'ab[\\[1\\]](https://x.example/y_(z%29)',
  ],
  [
    'rows of a table',
    { html: '<table><tr><td><p>苹果</p><td>5<td>30<tr><td rowspan=2>梨<td><td>8</table>' },
    'a\n\n| 苹果 | 5 | 30 |\n| 梨 | | 8 |',
  ],
  ['a single row', { html: '<table><tr><td>苹果<td>5</table>' }, 'a\n\n| 苹果 | 5 |'],
  ['a column', { html: '<table><tr><td>苹果<tr><td>梨</table>' }, 'a\n\n苹果\n\n梨'],
  [
    'a page in a table',
    { html: '<table><tr><td><h2>b</h2>c<td><table><tr><td>1<td>2</table></table>' },
    'a\n\n## b\n\nc\n\n| 1 | 2 |',
  ],
  [
    'a text around which a mark says that it isn’t bold',
    {
      html: '<b style="font-weight:normal"><p><span style="font-weight:400">b</span><span style="font-weight:700">c</span></p></b>',
    },
    'ab**c**',
  ],
  [
    'an old price, in the ways of two editors',
    { html: '<p><s>¥30</s> <span style="text-decoration: line-through">¥20</span> ¥10</p>' },
    'a~~¥30~~ ~~¥20~~ ¥10',
  ],
  [
    'powers, but no notes on the text',
    {
      html: '<p>10<sup>-6</sup> m<sup><span lang="en">2</span></sup> 1<sup>st</sup><sup><a href="https://x.example">1</a></sup></p>',
    },
    'a10⁻⁶ m² 1st[1](https://x.example)',
  ],
  [
    'a power with what stands around it',
    { html: '<head><style>.b { font-weight: bold }</style></head>5 m<sup>2 </sup><span class="b">b</span>' },
    'a5 m² **b**',
  ],
  ['a link that runs', { html: '<a href="javascript:alert(1)">b</a>' }, 'a[b](javascript:alert(1%29)'],
])('what was copied elsewhere: %s', async (_, copied: { text?: string; html?: string }, result) => {
  const note = await openNote('a')
  await note.write(/^<(?:ul|table)/.test(copied.html ?? '') ? '↵' : '⎋')
  paste(carried(copied))
  await expect.poll(note.written).toBe(result)
  for (const link of document.querySelectorAll('[role=textbox] a'))
    expect(String(link.getAttribute('href'))).not.toMatch(/^java/)
})

const excel = `<html xmlns:o="urn:schemas-microsoft-com:office:office"><head><style><!--table {mso-displayed-decimal-separator:"\\.";}--></style></head>
<body><!--StartFragment--><table border=0 style='border-collapse:collapse'><col width=72><tr height=20>
<td class=xl65 style='mso-number-format:"\\@"'>110101198203047821</td><td>60*40*30<span style='mso-spacerun:yes'>&nbsp;</span></td></tr>
<tr><td>2 号</td><td align=right>1,299.00</td></tr></table><!--EndFragment--></body></html>`

test('cells of a spreadsheet come as words, though it adds a picture of them', async () => {
  const note = await openNote('a')
  await note.write('↵')
  const file = new File(['x'], 'image.png', { type: 'image/png' })
  paste(carried({ html: excel, text: '110101198203047821\t60*40*30\r\n2 号\t1,299.00\r\n', file }))
  await expect.poll(note.written).toBe('a\n\n| 110101198203047821 | 60*40*30 |\n| 2 号 | 1,299.00 |')
  expect(note.store).not.toHaveBeenCalled()
  paste(carried({ html: '<meta charset="utf-8"><img src="https://x.example/a.png">', file }))
  expect(note.store).toHaveBeenCalledOnce()
})

test('a picture lands where it was chosen, and only in that note', async () => {
  const note = await openNote('ab\n\nc')
  const file = new File(['x'], 'a.png', { type: 'image/png' })
  await note.text.click()
  // A field that has just got the focus may take the caret back, and hears of a new place late on a busy machine.
  const chosen = async () => {
    await userEvent.keyboard('{Control>}{Home}{/Control}{ArrowRight}')
    const { anchorNode, anchorOffset } = getSelection()!
    return [anchorNode?.textContent, anchorOffset]
  }
  await expect.poll(chosen).toEqual(['ab', 1])
  document.dispatchEvent(new Event('selectionchange'))
  paste(carried({ file, text: 'left out' }))
  await userEvent.keyboard('{Control>}{End}{/Control}d')
  const [stored, place] = note.store.mock.lastCall!
  expect(stored.name).toBe('a.png')
  expect(place.insert({ id: 'p1', name: 'a.png' })).toBe(true)
  await userEvent.keyboard('e')
  await expect.poll(note.written).toBe('a\n\n![a.png](nb-att://p1)\n\nb\n\ncde')
  await page.getByRole('button', { name: 'a.png' }).click()
  await page.getByRole('button', { name: '关闭' }).first().click()
  await page.getByRole('button', { name: '删除图片' }).click()
  await expect.poll(note.written).toBe('a\n\nb\n\ncde')

  paste(carried({ file }))
  const pictures = { pick: async () => undefined, store: note.store, load: async () => pixel }
  await note.change({ noteKey: 'b', markdown: 'other', pictures: { ...pictures, awaited: new Set() } })
  expect(note.store.mock.lastCall![1].insert({ id: 'p2', name: '' })).toBe(false)
  paste(carried({ file }))
  await note.close()
  expect(note.store.mock.lastCall![1].insert({ id: 'p3', name: '' })).toBe(false)
})

test.each([
  ['behind the last words', 'a\n\nb', 'a\n\nb\n\n![](nb-att://p)'],
  ['behind another picture', 'a\n\n![](nb-att://o)', 'a\n\n![](nb-att://o)\n\n![](nb-att://p)'],
  ['in an empty text', '', '![](nb-att://p)'],
])('a picture for a text that nobody has been in lands %s', async (_, markdown, result) => {
  const note = await openNote(markdown)
  const pick = async () => new File(['x'], 'a.png', { type: 'image/png' })
  await note.change({ pictures: { pick, store: note.store, load: async () => pixel, awaited: new Set() } })
  await page.getByRole('button', { name: '插入图片' }).click()
  await expect.poll(() => note.store.mock.calls.length).toBe(1)
  note.store.mock.lastCall![1].insert({ id: 'p', name: '' })
  await expect.poll(note.written).toBe(result)
})

test('a text that is changed from elsewhere leaves the caret and a picture on its way at their words', async () => {
  const note = await openNote('a\n\nb')
  await note.write('c')
  paste(carried({ file: new File(['x'], 'a.png', { type: 'image/png' }) }))
  await note.change({ externalVersion: 1, markdown: 'new\n\na\n\nbc\n\nd' })
  await type('!')
  await expect.poll(note.written).toBe('new\n\na\n\nbc!\n\nd')
  note.store.mock.lastCall![1].insert({ id: 'p', name: '' })
  await expect.poll(note.written).toBe('new\n\na\n\nbc!\n\n![](nb-att://p)\n\nd')
})

test('what is written while pictures are on their way stays one line, below them', async () => {
  const note = await openNote('a')
  await note.write('↵')
  for (const name of ['p', 'q']) paste(carried({ file: new File(['x'], name, { type: 'image/png' }) }))
  const [first, second] = note.store.mock.calls.map(([, place]) => place)
  await type('se')
  first!.insert({ id: 'p', name: '' })
  await type('e')
  second!.insert({ id: 'q', name: '' })
  await expect.poll(note.written).toBe('a\n\n![](nb-att://p)\n\n![](nb-att://q)\n\nsee')
})

test('pictures for the end of one line stand in their order, whatever is written meanwhile', async () => {
  const note = await openNote('a')
  for (const letter of ['b', 'c']) {
    await note.write(letter)
    paste(carried({ file: new File(['x'], 'p', { type: 'image/png' }) }))
  }
  for (const [index, [, place]] of note.store.mock.calls.entries()) place.insert({ id: `${index}`, name: '' })
  await type('d')
  await expect.poll(note.written).toBe('abcd\n\n![](nb-att://0)\n\n![](nb-att://1)')
})

test('pictures stay in their order, though the text shows one of them further down already', async () => {
  const note = await openNote('a')
  const pasteOne = () => paste(carried({ file: new File(['x'], 'p', { type: 'image/png' }) }))
  await note.write('b')
  pasteOne()
  pasteOne()
  await type('↵c')
  pasteOne()
  const [first, second, last] = note.store.mock.calls.map(([, place]) => place)
  last!.insert({ id: 'p', name: '' })
  first!.insert({ id: 'p', name: '' })
  second!.insert({ id: 'q', name: '' })
  const result = 'ab\n\n![](nb-att://p)\n\n![](nb-att://q)\n\nc\n\n![](nb-att://p)'
  await expect.poll(note.written).toBe(result)
})

test('a word that was selected for a picture stays, and so does that, when somebody writes on', async () => {
  const note = await openNote('see')
  await note.write(' this')
  await userEvent.keyboard('{Shift>}{ArrowLeft}{ArrowLeft}{/Shift}')
  paste(carried({ file: new File(['x'], 'p', { type: 'image/png' }) }))
  note.store.mock.lastCall![1].insert({ id: 'p', name: '' })
  await type('!')
  await expect.poll(note.written).toBe('see this\n\n![](nb-att://p)\n\n!')
})

test('a picture for a list lands below it, though that becomes another kind of list meanwhile', async () => {
  const note = await openNote('a\n\n- b\n- c')
  await note.write('d')
  paste(carried({ file: new File(['x'], 'p', { type: 'image/png' }) }))
  await page.getByRole('button', { name: '待办清单' }).click()
  note.store.mock.lastCall![1].insert({ id: 'p', name: '' })
  await expect.poll(note.written).toBe('a\n\n- [ ] b\n- [ ] cd\n\n![](nb-att://p)')
})

test('a picture that arrives above a word that is being composed leaves that whole', async () => {
  const note = await openNote('- a')
  await note.write('b')
  paste(carried({ file: new File(['x'], 'p', { type: 'image/png' }) }))
  await type('↵c')
  await cdp().send('Input.imeSetComposition', { text: 'pai', selectionStart: 3, selectionEnd: 3 })
  await expect.element(note.text).toHaveTextContent('cpai')
  note.store.mock.lastCall![1].insert({ id: 'p', name: '' })
  await cdp().send('Input.insertText', { text: '排' })
  await expect.poll(note.written).toBe('- ab\n- c排\n\n![](nb-att://p)')
})

test('a picture that is dragged within its text is moved, not stored again', async () => {
  const note = await openNote('![p](nb-att://p)\n\na')
  const image = page.getByRole('img', { name: 'p' })
  await expect.element(image).toBeVisible()
  const dataTransfer = new DataTransfer()
  const drag = (event: string, { left, top }: DOMRect, over: Element) =>
    over.dispatchEvent(
      new DragEvent(event, {
        dataTransfer,
        clientX: left,
        clientY: top + 5,
        bubbles: true,
        cancelable: true,
      }),
    )
  const words = page.getByText('a', { exact: true }).element()
  drag('dragstart', image.element().getBoundingClientRect(), image.element())
  dataTransfer.items.add(new File(['x'], 'p.png', { type: 'image/png' }))
  const end = words.getBoundingClientRect()
  drag('drop', new DOMRect(end.left + 100, end.top), words)
  await expect.poll(note.written).toBe('a\n\n![p](nb-att://p)')
  expect(note.store).not.toHaveBeenCalled()
})

test.each([
  ['when there is a network again', () => window.dispatchEvent(new Event('online'))],
  ['by itself when only the relay was away', () => vi.advanceTimersByTime(15_000)],
])('a picture that can’t be had says so and comes %s', async (_, goOn) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const load = vi.fn(async () => pixel).mockRejectedValueOnce(new Error())
  await openNote('![a](nb-att://p)', load)
  await expect.element(page.getByText('图片暂无法加载')).toBeVisible()
  goOn()
  await expect.element(page.getByRole('img', { name: 'a' })).toBeVisible()
})

test('links lead to notes and pages, tasks are ticked off; a note at rest takes no letters', async () => {
  const note = await openNote('[[A b|c]] [d](https://x.example) [e](javascript:1)\n\n- [ ] f')
  const opened = vi.spyOn(window, 'open').mockReturnValue(null)
  await page.getByRole('link', { name: 'c' }).click()
  expect(note.onVisitLink).toHaveBeenCalledExactlyOnceWith('A b')
  await page.getByText('e', { exact: true }).click()
  await page.getByRole('link', { name: 'd' }).click()
  expect(opened.mock.calls.map(([url]) => url)).toEqual(['https://x.example'])
  await page.getByRole('checkbox', { name: 'f' }).click()
  await expect.poll(note.written).toContain('- [x] f')
  await note.change({ disabled: true })
  await page.getByRole('checkbox').click()
  await expect.element(note.text).toHaveAttribute('contenteditable', 'false')
  expect(note.onChange).toHaveBeenCalledOnce()
})

test('high-contrast colours show the box of a task', async () => {
  const setForcedColors = async (value: string) => {
    await cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'forced-colors', value }] })
  }
  await setForcedColors('active')
  onTestFinished(() => setForcedColors(''))
  await openNote('- [ ] a')
  const box = page.getByRole('checkbox').element() as HTMLElement
  const picture = () => page.screenshot({ element: box, save: false })
  const seen = await picture()
  box.style.opacity = '0'
  expect(await picture()).not.toBe(seen)
})

test('the Enter that ends a Chinese composition chooses nothing', async () => {
  const note = await openNote()
  await note.write('[[')
  await cdp().send('Input.imeSetComposition', { text: 'pai', selectionStart: 3, selectionEnd: 3 })
  await expect.element(page.getByRole('option')).toHaveTextContent('创建并链接「pai」')
  const enter = { key: 'Enter', keyCode: 229, isComposing: true, bubbles: true, cancelable: true }
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', enter))
  await cdp().send('Input.insertText', { text: '排' })
  await expect.poll(note.written).toBe('[[排')
  await page.getByRole('option', { name: '周末排班' }).click()
  await expect.poll(note.written).toBe('[[周末排班]] ')
})

test('a row can be tapped while the keyboard still composes', async () => {
  const note = await openNote()
  await note.write('[[')
  await cdp().send('Input.imeSetComposition', { text: 'pai', selectionStart: 3, selectionEnd: 3 })
  await page.getByRole('option', { name: 'pai' }).click()
  await type('a')
  await expect.poll(note.written).toBe('[[pai]] a')
})

test('headings are found by their number in the outline', async () => {
  const note = await openNote(`> # no\n\n# a\n\n${'x\n\n'.repeat(80)}## b`)
  note.handle().scrollToHeading(1)
  await expect.element(page.getByRole('heading', { name: 'b' })).toBeInViewport()
})

test('in a long note the outline leads to the very heading, and the keys to the very end', async () => {
  const words = 'x '.repeat(900)
  const headings = Array.from({ length: 80 }, (_, at) => `# H${at}\n\n${words}`)
  const note = await openNote(headings.join('\n\n'))
  const middle = () => {
    const { top, bottom } = page.getByRole('heading', { name: 'H70' }).element().getBoundingClientRect()
    return (top + bottom) / 2 / innerHeight
  }
  note.handle().scrollToHeading(70)
  await expect.poll(middle).toBeCloseTo(0.5, 1)
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(middle()).toBeCloseTo(0.5, 1)
  await page.getByRole('heading', { name: 'H70' }).click()
  await userEvent.keyboard('{Control>}{End}{/Control}')
  await type('end')
  await expect.poll(() => note.written().slice(-5)).toBe('x end')
})

test('an address at the end of a line is a link once the next one begins', async () => {
  const note = await openNote()
  await note.write('https://a.example/b.↵c')
  await expect.element(page.getByRole('link', { name: 'https://a.example/b' })).toBeVisible()
  await expect.poll(note.written).toBe('https://a.example/b.\n\nc')
})

test('whoever presses the bar, or takes an offer, keeps the keyboard', async () => {
  const { text, write } = await openNote()
  await write('a')
  const left = vi.fn()
  text.element().addEventListener('blur', left)
  for (const name of ['加粗', '无序列表', '插入双链笔记']) await page.getByRole('button', { name }).click()
  await page.getByRole('option').first().click()
  await expect.element(text).toHaveFocus()
  expect(left).not.toHaveBeenCalled()
})

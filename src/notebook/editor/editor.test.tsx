import { type Ref, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { EditorHandle, NotebookEditorProps } from './editorProps.ts'
import { NotebookEditor } from './NotebookEditor.tsx'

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

async function openNote(markdown = '', given: Partial<Given> = {}) {
  const ref: Ref<EditorHandle> = { current: null }
  const usual = {
    ref,
    noteKey: 'a',
    externalVersion: 0,
    markdown,
    linkTitles: () => titles,
    pictures: {
      pick: async () => undefined,
      store: vi.fn<Given['pictures']['store']>(),
      load: async () => pixel,
    },
    onChange: vi.fn<(markdown: string) => void>(),
    onVisitLink: vi.fn<(title: string) => void>(),
    onHistoryChange: vi.fn<Given['onHistoryChange']>(),
    ...given,
  }
  const screen = await render(<Page {...usual} />)
  const text = page.getByRole('textbox', { name: '笔记正文' })
  return {
    ...usual,
    text,
    written: () => usual.onChange.mock.lastCall?.[0] ?? markdown,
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

const soon = { timeout: 3000 }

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
  ['another block from the menu', '', '/list↓↓↵b', '1. b'],
  ['a line that becomes a heading', 'a\nb', ' /h1↵', 'a\n\n# b '],
  ['no menu', '', 'a/h2↵b', 'a/h2\n\nb'],
  ['a menu that was closed', '', '/h⎋2↵b', '/h2\n\nb'],
  ['a link from the menu', '', '[[排班↓↵!', '[[排班的三条底线]] !'],
  ['a link to a new note', '', '[[排↑↵', '[[排]] '],
])('typing makes %s', async (_, markdown, words, result) => {
  const note = await openNote(markdown)
  await note.write(words)
  await expect.poll(note.written, soon).toBe(result)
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
  await expect.poll(note.written, soon).toBe(on)
  await expect.element(button).toHaveAttribute('aria-pressed', 'true')
  await button.click()
  await expect.poll(note.written, soon).toBe(off)
  await userEvent.keyboard('{Control>}zz{/Control}')
  await expect.poll(note.written, soon).toBe(markdown)
})

test('another note begins with a history of its own; a text that is only echoed changes nothing', async () => {
  const note = await openNote('secret')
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

/*
 * Types into both kinds of message field in a real browser and compares text, caret, height and
 * scrolling. `Composer` holds the draft as its owner would: edits come up through `onDraft`, and
 * its buttons send the value back down, which tests both directions. Further tests work on bare
 * elements, to check how nodes are turned into text and places, and on a field with a paperclip in
 * it. Most expectations depend on the order of the key presses, as the caret is carried from one
 * step to the next.
 */
import { type ComponentType, useRef, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AutoGrowField } from './AutoGrowField.tsx'
import { ComposerRow, ComposerSendButton } from './ComposerCard.tsx'
import { ComposerEditor, type ComposerEditorProps, EditableBlock } from './ComposerEditor.tsx'
import {
  type ComposerField,
  composerTextModel,
  getComposerSelection,
  getComposerText,
  setComposerCaret,
  writeOn,
} from './composerText.ts'
import { preventButtonFocusSteal } from './preventButtonFocusSteal.ts'

/**
 * Shared by the tests that send, so they look at the last call and not at the number of calls.
 */
const onSend = vi.fn()

/**
 * The fixed width keeps the wrapping, and so the heights, predictable. The button that fills in a
 * text leaves the focus in the field, while the one that clears it doesn't hold the focus back.
 */
function Composer({ Editor, text = '' }: { Editor: ComponentType<ComposerEditorProps>; text?: string }) {
  const field = useRef<ComposerField>(null)
  const [value, setValue] = useState(text)
  return (
    <div style={{ width: 300 }}>
      <ComposerRow>
        <AutoGrowField value={value} textareaRef={field}>
          <Editor
            inputRef={field}
            value={value}
            placeholder="发消息"
            enterKeyHint="enter"
            onDraft={(element) => setValue(getComposerText(element))}
          />
        </AutoGrowField>
        <ComposerSendButton onPress={() => onSend(value)} />
      </ComposerRow>
      <button type="button" onClick={() => setValue('')}>
        清空
      </button>
      <button type="button" onMouseDown={preventButtonFocusSteal} onClick={() => setValue('你好')}>
        填入
      </button>
    </div>
  )
}

/**
 * `EditableBlock` is named directly because `ComposerEditor` would choose it on Android only; so
 * both are tested in one browser.
 */
const editors = [
  ['text area', ComposerEditor],
  ['editable block', EditableBlock],
] as const

test.each(editors)('%s: several lines are typed, sent and cleared', async (_, Editor) => {
  const screen = await render(<Composer Editor={Editor} />)
  const field = screen.getByRole('textbox', { name: '发消息' })
  await field.click()
  await userEvent.keyboard('一{Enter}二{Enter}')
  await screen.getByRole('button', { name: '发送' }).click()
  // An editable block may keep an extra line break at its end, so one or more are accepted. Once
  // something is typed behind them, exactly one is left, as the next send shows.
  expect(onSend).toHaveBeenLastCalledWith(expect.stringMatching(/^一\n二\n+$/))
  expect(document.activeElement).toBe(field.element())

  await userEvent.keyboard('三')
  await screen.getByRole('button', { name: '发送' }).click()
  expect(onSend).toHaveBeenLastCalledWith('一\n二\n三')
  await screen.getByRole('button', { name: '清空' }).click()
  expect(getComposerText(field.element() as HTMLElement)).toBe('')
})

// The field keeps the focus while its text is replaced, so the caret must move behind the new
// text; otherwise '吗' would land before or within '你好'.
test.each(editors)('%s: a text that is put in is written on at its end', async (_, Editor) => {
  const screen = await render(<Composer Editor={Editor} text="在" />)
  const field = screen.getByRole('textbox')
  await field.click()
  await screen.getByRole('button', { name: '填入' }).click()
  await userEvent.keyboard('吗')
  expect(getComposerText(field.element() as HTMLElement)).toBe('你好吗')
})

test.each(editors)(
  '%s: whoever writes on does so behind the last word, or where they have left the caret',
  async (_, Editor) => {
    const screen = await render(<Composer Editor={Editor} text={`${'一\n'.repeat(9)}二`} />)
    const field = screen.getByRole('textbox').element() as HTMLElement
    // Takes out the nine filler lines, which are there to make the field scroll, so that only the
    // last line is compared.
    const typed = async (text: string) => {
      await userEvent.keyboard(text)
      return getComposerText(field).replaceAll('一\n', '')
    }
    writeOn(field)
    expect(field.scrollHeight - field.clientHeight - field.scrollTop).toBeLessThan(1)
    expect(await typed('三')).toBe('二三')
    await userEvent.keyboard('{ArrowLeft}')
    field.blur()
    // Moves the selection out of the field altogether, so the caret can only come back from what
    // was remembered at the blur.
    document.getSelection()!.selectAllChildren(screen.getByRole('button', { name: '清空' }).element())
    writeOn(field)
    expect(await typed('和')).toBe('二和三')
    // The field has the focus already; the caret stays between '和' and '三' and doesn't jump to the
    // end.
    writeOn(field)
    expect(await typed('四')).toBe('二和四三')
    const other = document.body.appendChild(document.createElement('input'))
    other.focus()
    // Focused without `writeOn`, as the browser itself would do it, the field has to find its
    // caret again too.
    field.focus()
    other.remove()
    expect(await typed('五')).toBe('二和四五三')

    field.blur()
    // The text changes while the field is left. The remembered place belonged to a much longer
    // text, so writing goes on at the end of the new one.
    await screen.getByRole('button', { name: '填入' }).click()
    field.focus()
    expect(await typed('吗')).toBe('你好吗')
  },
)

// One line is 44 px high and two are 68, so a line adds 24. The seven lines from a to g would need
// 44 + 6 × 24 = 188 px and are held at 140.
test.each(editors)(
  '%s: it grows and shrinks with its text, up to 140 px, then scrolls with its end in view',
  async (_, Editor) => {
    const screen = await render(<Composer Editor={Editor} />)
    const field = screen.getByRole('textbox').element() as HTMLElement
    expect(field.offsetHeight).toBe(44)
    field.focus()
    await userEvent.keyboard('a{Enter}b')
    expect(field.offsetHeight).toBe(68)
    await userEvent.keyboard('{Backspace}{Backspace}')
    expect(field.offsetHeight).toBe(44)
    await userEvent.keyboard('{Enter}b{Enter}c{Enter}d{Enter}e{Enter}f{Enter}g')
    expect(field.offsetHeight).toBe(140)
    // Scroll positions can be fractions of a pixel, so less than one counts as the end.
    expect(field.scrollHeight - field.clientHeight - field.scrollTop).toBeLessThan(1)

    field.scrollTop = 10
    await userEvent.keyboard('{ArrowUp}{ArrowUp}{ArrowUp}')
    // Read after the arrow keys, which may scroll by themselves. Typing in the middle of the text
    // must then leave the view where it is.
    const { scrollTop } = field
    await userEvent.keyboard('x')
    expect(field.scrollTop).toBe(scrollTop)
  },
)

test.each(editors)('%s: full, it takes the room that a keyboard leaves it', async (_, Editor) => {
  const screen = await render(<Composer Editor={Editor} text={'一\n'.repeat(9)} />)
  const field = screen.getByRole('textbox').element() as HTMLElement
  const { style } = document.documentElement
  field.focus()
  // With the caret at the end, the end is what must stay in view when the room shrinks.
  setComposerCaret(field, getComposerText(field).length)
  style.setProperty('--field-room', '80px')
  // The height follows the room a little later, so it is polled. A `scrollTop` of the full height
  // less 80 means that the last line is still visible.
  await expect.poll(() => [field.offsetHeight, field.scrollTop + 80]).toEqual([80, field.scrollHeight])
  // The property sits on the root element and would otherwise shrink the fields of later tests.
  style.removeProperty('--field-room')
  await expect.poll(() => field.offsetHeight).toBe(140)
})

// A lone line break is what an emptied block keeps, so it counts as empty; two are text that
// somebody typed. The quotes belong to the computed value of `content`.
test.each([
  ['', '"发消息"'],
  ['\n', '"发消息"'],
  ['\n\n', 'none'],
])('an editable block with the text %j has the placeholder %s', async (text, shown) => {
  const screen = await render(<Composer Editor={EditableBlock} text={text} />)
  expect(getComputedStyle(screen.getByRole('textbox').element(), '::before').content).toBe(shown)
})

// Line breaks come from the borders between blocks and from a break with something behind it. In
// 'a<div>b</div>c' the two borders of the block give two of them.
test.each([
  ['blocks are lines', '<div>a</div><div>b</div>', 'a\nb'],
  ['text before a block too', 'a<div>b</div>c', 'a\nb\nc'],
  ['a break at the end adds nothing', 'a<br>', 'a'],
  ['one between texts does', 'a<br>b', 'a\nb'],
  ['pictures are no text', '<img alt="附件">a', 'a'],
])('%s', (_, html, text) => {
  const editor = document.createElement('div')
  editor.innerHTML = html
  expect(composerTextModel(editor).text).toBe(text)
})

// The text is 'ab', an empty line and 'c', five characters with the two breaks: 2 is behind 'b', 3
// on the empty line, 4 before 'c'. Placing the caret and reading it back must give the same
// number, also where nodes meet.
test('places in the text and in the nodes belong together', () => {
  const editor = document.createElement('div')
  editor.contentEditable = 'true'
  editor.innerHTML = '<div>ab</div><div><br></div><div>c</div>'
  // A selection can only be set on nodes that are in the document.
  document.body.append(editor)
  for (const offset of [0, 1, 2, 3, 4, 5]) {
    composerTextModel(editor).place(offset)
    expect(getComposerSelection(editor)).toEqual({ start: offset, end: offset })
  }
  // Without any selection, the end of the text is taken for the caret.
  document.getSelection()?.removeAllRanges()
  expect(getComposerSelection(editor)).toEqual({ start: 5, end: 5 })
  editor.remove()
})

/**
 * The paperclip needs both `attached` and an Enter key that sends; with "enter" as the hint there
 * would be none.
 */
function WithFiles({ text = '' }: { text?: string }) {
  const field = useRef<ComposerField>(null)
  const [value, setValue] = useState(text)
  return (
    <EditableBlock
      inputRef={field}
      value={value}
      placeholder="发消息"
      attached
      enterKeyHint="send"
      onDraft={(element) => setValue(getComposerText(element))}
    />
  )
}

test('a paperclip stands for the files before the text, and is no part of it', async () => {
  const screen = await render(<WithFiles />)
  const field = screen.getByRole('textbox')
  const element = field.element() as HTMLElement
  await field.click()
  // The third Backspace finds no text any more and meets the paperclip, which has to be there
  // still when the next character is typed.
  await userEvent.keyboard('看看{Backspace}{Backspace}{Backspace}看')
  expect(getComposerText(element)).toBe('看')
  expect(element.firstChild).toBeInstanceOf(HTMLImageElement)

  // An event made by a script copies nothing by itself, so what its `DataTransfer` holds
  // afterwards was put there by the field.
  const copied = new ClipboardEvent('copy', {
    clipboardData: new DataTransfer(),
    bubbles: true,
    cancelable: true,
  })
  // Selects the paperclip along with the text, yet only the text may be copied.
  document.getSelection()!.selectAllChildren(element)
  element.dispatchEvent(copied)
  expect(copied.clipboardData!.getData('text/plain')).toBe('看')
  element.dispatchEvent(
    new ClipboardEvent('cut', { clipboardData: new DataTransfer(), bubbles: true, cancelable: true }),
  )
  await expect.poll(() => getComposerText(element)).toBe('')
  // The cut covered the paperclip as well; one must be left, neither none nor two.
  expect(element.querySelectorAll('img')).toHaveLength(1)
})

/*
 * Tests in a real browser how fields deal with taps, focus and input methods. Compositions are
 * played with native events made by hand, in the order a browser sends them, and React's handlers
 * hear them because they bubble.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { Checkbox } from './Checkbox.tsx'
import { FormFields } from './FormFields.tsx'
import { SearchField } from './SearchField.tsx'
import { TextArea, TextField } from './TextField.tsx'

test('a text area takes a tap anywhere in its box', async () => {
  const screen = await render(<TextArea label="其他回答" value="" onChange={() => {}} />)
  const field = screen.getByRole('textbox').element()
  // Two parents up from the textarea is its box, past the element that holds the lines. The point
  // tested lies near the box's right edge, where a textarea narrower than the box would be missed.
  const { right, top } = field.parentElement!.parentElement!.getBoundingClientRect()
  expect(document.elementFromPoint(right - 8, top + 20)).toBe(field)
})

test('while a form waits, its text keeps the keyboard, and nothing in it changes', async () => {
  const onChange = vi.fn()
  const draw = (waits: boolean) => (
    <FormFields waits={waits}>
      <TextField label="名称" value="总部" onChange={onChange} />
      <Checkbox label="上班" checked={false} onChange={onChange} />
    </FormFields>
  )
  const screen = await render(draw(false))
  const name = screen.getByRole('textbox')
  await name.click()
  await screen.rerender(draw(true))
  await userEvent.keyboard('a')
  // Forced, so that the click is made without first waiting for the checkbox to be ready for one.
  await screen.getByRole('checkbox').click({ force: true })
  expect(onChange).not.toHaveBeenCalled()
  await name.click()
  await screen.rerender(draw(false))
  await expect.element(name).toHaveFocus()
  await userEvent.keyboard('a')
  await screen.getByRole('checkbox').click({ force: true })
  // One call from the key and one from the checkbox. The key arrives without another click on the
  // field, which shows that the focus outlasted the wait.
  expect(onChange).toHaveBeenCalledTimes(2)
})

const onApply = vi.fn()

function Search() {
  const [value, setValue] = useState('')
  return <SearchField value={value} onChange={setValue} onApply={onApply} placeholder="搜索" />
}

test('a word is searched for when the input method has finished it', async () => {
  const screen = await render(<Search />)
  const field = screen.getByRole('searchbox').element() as HTMLInputElement
  // React puts its own `value` setter on the element to remember the last text. Writing through
  // the prototype's setter goes past it; otherwise React would see no change and drop the input
  // event.
  const write = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!
  const type = (text: string) => {
    write.call(field, text)
    field.dispatchEvent(new InputEvent('input', { bubbles: true, isComposing: true }))
  }
  field.dispatchEvent(new CompositionEvent('compositionstart', { bubbles: true }))
  // Each of the three texts reaches `onChange`, which keeps the controlled value up to date, but
  // none reaches `onApply` before the composition ends.
  for (const text of ['s', 'shu', '书房']) type(text)
  expect(onApply).not.toHaveBeenCalled()
  field.dispatchEvent(new CompositionEvent('compositionend', { bubbles: true }))
  expect(onApply).toHaveBeenCalledExactlyOnceWith('书房')
})

test.each([
  ['Enter of its own is heard', { keyCode: 13 }, 1],
  ['one that takes a word is not', { keyCode: 13, isComposing: true }, 0],
  ['nor one that an iPhone tells of after the word', { keyCode: 229 }, 0],
])('%s', async (_, key, times) => {
  const onKey = vi.fn()
  const screen = await render(
    <SearchField value="书" onChange={() => {}} onApply={() => {}} onKey={onKey} placeholder="搜索" />,
  )
  // `key` is Enter in all three cases; only `keyCode` and `isComposing` tell them apart. The last
  // case has 229 without `isComposing`, so checking that flag alone would let it through.
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, ...key })
  screen.getByRole('searchbox').element().dispatchEvent(enter)
  expect(onKey).toHaveBeenCalledTimes(times)
})

import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { SearchField } from './SearchField.tsx'
import { TextArea } from './TextField.tsx'

test('a text area takes a tap anywhere in its box', async () => {
  const screen = await render(<TextArea label="其他回答" value="" onChange={() => {}} />)
  const field = screen.getByRole('textbox').element()
  const { right, top } = field.parentElement!.parentElement!.getBoundingClientRect()
  expect(document.elementFromPoint(right - 8, top + 20)).toBe(field)
})

const onApply = vi.fn()

function Search() {
  const [value, setValue] = useState('')
  return <SearchField value={value} onChange={setValue} onApply={onApply} placeholder="搜索" />
}

test('a word is searched for when the input method has finished it', async () => {
  const screen = await render(<Search />)
  const field = screen.getByRole('searchbox').element() as HTMLInputElement
  const write = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!
  const type = (text: string) => {
    write.call(field, text)
    field.dispatchEvent(new InputEvent('input', { bubbles: true, isComposing: true }))
  }
  field.dispatchEvent(new CompositionEvent('compositionstart', { bubbles: true }))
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
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, ...key })
  screen.getByRole('searchbox').element().dispatchEvent(enter)
  expect(onKey).toHaveBeenCalledTimes(times)
})

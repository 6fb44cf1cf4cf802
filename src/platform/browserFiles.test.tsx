/*
 * Checks choosing and downloading with the elements' `click` replaced, so that no dialog opens and
 * no download begins.
 */
import { expect, test, vi } from 'vitest'
import { chooseFiles, downloadBlob } from './browserFiles.ts'

test.each([
  ['change', ['a.txt']],
  ['cancel', []],
])('after a long look at a slow drive a "%s" brings %j', async (event, names) => {
  vi.useFakeTimers()
  let input: HTMLInputElement | undefined
  // `chooseFiles` gives only a promise, so the replaced `click` is what gets hold of the input.
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (this: HTMLInputElement) {
    input = this
  })
  const chosen = chooseFiles()
  // Neither the returning focus nor a minute of silence may settle the promise as an empty choice.
  window.dispatchEvent(new Event('focus'))
  vi.advanceTimersByTime(60_000)
  vi.useRealTimers()
  const files = new DataTransfer()
  for (const name of names) files.items.add(new File([], name))
  input!.files = files.files
  input!.dispatchEvent(new Event(event))
  expect((await chosen).map(({ name }) => name)).toEqual(names)
  expect(input!.isConnected).toBe(false)
})

test('a file without a type isn’t taken for a text, which would get another ending', () => {
  // A blob made without a type has an empty one, which is the case that `downloadBlob` has to
  // replace.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementationOnce(() => {})
  const address = vi.spyOn(URL, 'createObjectURL')
  downloadBlob(new Blob(['all:']), 'Makefile')
  expect(address).toHaveBeenLastCalledWith(expect.objectContaining({ type: 'application/octet-stream' }))
})

import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ComposerDraft } from './ComposerDraft.ts'

test('sending takes the quote along, and nothing of what another window is writing', () => {
  const storage = memoryKeyValue()
  const open = () => new ComposerDraft(storage, 'draft', 'lin')
  const [here, there] = [open(), open()]
  here.write('from here')
  here.quote({ role: 'user', text: 'earlier' })
  there.write('from there')
  expect(here.take()).toMatchObject({ text: 'from here', quote: { text: 'earlier' } })
  expect(here.snapshot()).toMatchObject({ text: '', quote: undefined })
  expect(open().snapshot().text).toBe('from there')
  there.take()
  expect(open().snapshot().text).toBe('')
})

test('a draft that the phone can’t keep says so, and leaves nothing old behind', () => {
  const storage = memoryKeyValue()
  const draft = new ComposerDraft(storage, 'draft', 'lin')
  draft.write('short')
  const { set } = storage
  storage.set = () => false
  draft.write('short, then longer')
  expect(draft.snapshot().isUnsafe).toBe(true)
  storage.set = set
  draft.take()
  expect(draft.snapshot().isUnsafe).toBe(false)
  expect(storage.keys()).toEqual([])
})

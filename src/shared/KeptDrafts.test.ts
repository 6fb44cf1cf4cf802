import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { KeptDrafts, keptTexts } from './KeptDrafts.ts'

test('what is written in two windows at once stays, but for what was sent', () => {
  const storage = memoryKeyValue()
  const [one, other] = [keptTexts(storage, 'drafts'), keptTexts(storage, 'drafts')]
  one.keep('a', { text: 'A note' })
  other.keep('b', { text: 'A letter' })
  one.keep('c', { text: 'A report' })
  other.drop('b')
  expect([...keptTexts(storage, 'drafts').snapshot().drafts]).toEqual([
    ['a', { text: 'A note' }],
    ['c', { text: 'A report' }],
  ])
  expect([one.has('c'), other.has('a')]).toEqual([true, false])
})

test('the newest drafts outlive the page', () => {
  const storage = memoryKeyValue()
  const drafts = keptTexts(storage, 'drafts')
  for (let n = 1; n <= 25; n++) drafts.keep(`${n}`, { text: 'written' })
  drafts.keep('7', { text: 'changed' })
  expect(drafts.snapshot().drafts.size).toBe(25)
  const ids = [...keptTexts(storage, 'drafts').snapshot().drafts.keys()]
  expect([ids.length, ids.at(0), ids.at(-1)]).toEqual([20, '6', '7'])
})

test('a draft stays as it was stored while another one is written, and what mustn’t lie there doesn’t', () => {
  const storage = memoryKeyValue()
  const open = () =>
    new KeptDrafts<{ rows: ReadonlyMap<string, string> }>({
      storage,
      key: 'drafts',
      read: (value) => ({ rows: new Map(value as [string, string][]) }),
      clean: ({ rows }) => (rows.has('secret') ? undefined : ([...rows] as never)),
    })
  const form = { rows: new Map([['day', 'Monday']]) }
  const drafts = open()
  drafts.keep('a', form)
  drafts.keep('b', form)
  drafts.keep('c', form)
  drafts.keep('b', { rows: new Map([['secret', '1234']]) })
  expect(drafts.has('b')).toBe(true)
  expect([...open().snapshot().drafts]).toEqual([
    ['a', form],
    ['c', form],
  ])
})

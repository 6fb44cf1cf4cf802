/*
 * Checks how drafts are merged, stored and dropped when several KeptDrafts share one storage in
 * memory. Each instance stands for a window or a later start of the app, and they learn of each
 * other through the stored text alone. The table of two windows runs each case twice, with the
 * reading window subscribed before the writes or after them.
 */
import { expect, test } from 'vitest'
import { type KeyValueStore, memoryKeyValue } from '#platform/keyValue.ts'
import { KeptDrafts, keptTexts } from './KeptDrafts.ts'

interface Answer {
  text: string
  images?: string[]
}

/** Two windows of the app; of a draft only the text lies on the phone, and none that is empty. */
function openTwo() {
  const listeners = new Set<(key: string | undefined) => void>()
  const storage: KeyValueStore = {
    ...memoryKeyValue(),
    // Nothing but `tell` calls these listeners, so a write in one window stays unheard in the
    // other until the test says so.
    watch(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
  const open = () =>
    new KeptDrafts<Answer>({
      storage,
      key: 'drafts',
      // `read` and `clean` both leave out the images, so these can come from nowhere but the
      // memory of the window that was given them.
      read: (value) => ({ text: (value as Answer).text }),
      clean: ({ text }) => (text ? { text } : undefined),
    })
  const tell = () => {
    for (const listener of listeners) listener('drafts')
  }
  return { storage, here: open(), there: open(), tell }
}

type Drafts = ReturnType<typeof openTwo>['here']
const images = ['a.png']

test.each<[string, (here: Drafts, there: Drafts) => void, Answer | undefined]>([
  ['what is begun there is gone on with', (_, there) => there.keep('a', { text: 'Hi' }), { text: 'Hi' }],
  [
    'what is written on there is gone on with, beside what only this window has of it',
    (here, there) => {
      // The stored row changes from Hi to Hi Ann, so the text is taken from the phone, while the
      // images, which `clean` leaves out, are carried over from the own draft.
      here.keep('a', { text: 'Hi', images })
      there.keep('a', { text: 'Hi Ann' })
    },
    { text: 'Hi Ann', images },
  ],
  [
    'what was sent there is gone, whatever else is written here',
    (here, there) => {
      here.keep('a', { text: 'Hi' })
      // The row this window knew is missing at its next look, which means dropped; a draft that
      // never had a row would be kept.
      there.drop('a')
      here.keep('b', { text: 'A letter' })
    },
    undefined,
  ],
  [
    'what is written on there while this window sends it stays',
    (here, there) => {
      here.keep('a', { text: 'Hi', images })
      there.keep('a', { text: 'Hi Ann' })
      // `drop` looks at the storage first and finds Hi Ann; since that differs from the Hi that
      // was sent, it leaves the draft alone.
      here.drop('a', { text: 'Hi' })
    },
    { text: 'Hi Ann', images },
  ],
  [
    'what is written elsewhere leaves this one as it is',
    (here, there) => {
      here.keep('a', { text: 'Hi', images })
      there.keep('b', { text: 'A letter' })
    },
    { text: 'Hi', images },
  ],
  [
    'what was emptied here and begun anew there is gone on with',
    (here, there) => {
      here.keep('a', { text: '' })
      there.keep('a', { text: 'Hi' })
    },
    { text: 'Hi' },
  ],
])('two windows: %s', (_, write, expected) => {
  // `snapshot` doesn't read the storage, so a look has to come before it: through the watcher if
  // subscribed, otherwise through subscribing.
  for (const isShown of [false, true]) {
    const { here, there, tell } = openTwo()
    const stop = isShown && here.subscribe(() => {})
    write(here, there)
    if (stop) tell()
    else here.subscribe(() => {})
    expect(here.snapshot().drafts.get('a')).toEqual(expected)
    expect([here.get('a'), here.has('a')]).toEqual([expected, expected !== undefined])
  }
})

test('for what the phone has no room the window that has it keeps it, until it is sent', () => {
  const { here, storage, there } = openTwo()
  here.keep('a', { text: 'Hi' })
  const { set } = storage
  // A refused write leaves the old row on the phone and marks the draft as unstored, so the later
  // look prefers the window's own Hi Ann to the stored Hi.
  storage.set = () => false
  expect(here.keep('a', { text: 'Hi Ann' })).toBe(false)
  storage.set = set
  there.keep('b', { text: 'A letter' })
  expect([here.get('a'), there.get('a')]).toEqual([{ text: 'Hi Ann' }, { text: 'Hi' }])
  here.drop('a')
  expect([here.has('a'), there.has('a')]).toEqual([false, false])
})

test('the newest drafts outlive the page', () => {
  const storage = memoryKeyValue()
  const drafts = keptTexts(storage, 'drafts')
  for (let n = 1; n <= 25; n++) drafts.keep(`${n}`, { text: 'written' })
  drafts.keep('7', { text: 'changed' })
  expect(drafts.snapshot().drafts.size).toBe(25)
  // Rows 6 to 25 are stored after the loop; changing 7 moves it to the end, which gives 6, 8 to
  // 25, 7.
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
      // JSON would turn a Map into an empty object, so its entries are stored as a list, from
      // which `read` builds the Map again.
      clean: ({ rows }) => (rows.has('secret') ? undefined : ([...rows] as never)),
    })
  const form = { rows: new Map([['day', 'Monday']]) }
  const drafts = open()
  drafts.keep('a', form)
  drafts.keep('b', form)
  drafts.keep('c', form)
  drafts.keep('b', { rows: new Map([['secret', '1234']]) })
  expect(drafts.has('b')).toBe(true)
  // A new instance knows just what is stored: the row of b went when its content became one that
  // `clean` refuses.
  expect([...open().snapshot().drafts]).toEqual([
    ['a', form],
    ['c', form],
  ])
})

/*
 * These tests drive one SessionModelStore with saves that the test settles by hand, to pin down
 * which model shows while choices, saves and reports from the host overlap. Each choice adds the
 * resolve and reject of its save to a list once the store begins that save, so an index there is
 * the order in which saves began. A choice only begins its save after the one before has settled,
 * which is why the tests wait between choosing and settling.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import { SessionModelStore } from './SessionModelStore.ts'

const key = 'session'
let store: SessionModelStore
/** The saves that have begun, to be settled by hand. */
let saves: { resolve(reply: { revision?: number }): void; reject(error: Error): void }[]
const notify = vi.fn()
/** What the latest choice settles with. */
let operation: Promise<void>

beforeEach(() => {
  store = new SessionModelStore()
  saves = []
  notify.mockClear()
})

/**
 * The save isn't in the list yet when this returns: the store first awaits the save before it,
 * even when there is none.
 */
function choose(model: string) {
  const save = () => new Promise<{ revision?: number }>((resolve, reject) => saves.push({ resolve, reject }))
  operation = store.select(key, { model }, save, notify)
  // A later choice overwrites the variable, so a refusal of this one would otherwise count as an
  // unhandled rejection.
  operation.catch(() => {})
}
const shown = () => store.get(key)?.model
const observe = (model: string, revision?: number, options = {}) =>
  store.observe(key, { model, revision }, options)

test('a choice shows at once; a refused one goes back with its reason', async () => {
  observe('a', 1)
  choose('b')
  expect([shown(), store.pending(key)]).toEqual(['b', true])
  await settled()
  saves[0]!.reject(new Error('no credits'))
  await expect(operation).rejects.toThrow('no credits')
  expect([shown(), store.pending(key), store.error(key)]).toEqual(['a', false, 'no credits'])
  expect([store.acknowledgeError(key), store.acknowledgeError(key)]).toEqual([true, false])
  // Once when the choice shows and once when its save has settled; acknowledging in the store
  // itself tells nobody.
  expect(notify).toHaveBeenCalledTimes(2)
})

test('choices are saved one after the other, and only the last one shows', async () => {
  observe('a', 1)
  choose('b')
  choose('c')
  await settled()
  expect(saves).toHaveLength(1)
  saves[0]!.reject(new Error('refused'))
  await settled()
  // The refusal of 'b' belongs to an older generation, so it leaves no error and doesn't touch
  // 'c', but it does let the second save begin.
  expect([saves.length, shown(), store.error(key)]).toEqual([2, 'c', undefined])
  saves[1]!.reject(new Error('refused too'))
  await settled()
  expect([shown(), store.error(key)]).toEqual(['a', 'refused too'])
})

test('an older choice that was saved is what a newer, refused one goes back to', async () => {
  choose('b')
  choose('c')
  await settled()
  saves[0]!.resolve({ revision: 4 })
  await settled()
  expect(shown()).toBe('c')
  saves[1]!.reject(new Error('refused'))
  await settled()
  // The save of 'b' became the confirmed value although 'c' was on screen, so the refusal of 'c'
  // falls back to it.
  expect(store.get(key)).toEqual({ model: 'b', revision: 4 })
})

test('answers that arrive during a save are ignored, the newest notice is kept for later', async () => {
  choose('b')
  await settled()
  expect(observe('x', 9)).toBe(false)
  // Revision 7 is kept; 5 is lower and a missing revision counts as -1, so neither replaces it.
  observe('seven', 7, { notice: true })
  observe('five', 5, { notice: true })
  observe('none', undefined, { notice: true })
  expect(shown()).toBe('b')
  saves[0]!.resolve({ revision: 6 })
  await settled()
  expect(store.get(key)).toEqual({ model: 'seven', revision: 7 })
})

test('a kept notice that is older than the saved choice is dropped', async () => {
  choose('b')
  // The choice is pending from the moment it is made, so this is kept as a notice even before the
  // save begins. It is weighed against revision 6 afterwards and loses.
  observe('old', 5, { notice: true })
  await settled()
  saves[0]!.resolve({ revision: 6 })
  await settled()
  expect(shown()).toBe('b')
})

test.each([
  ['with the same revision loses', 3, 'b'],
  ['with a newer revision wins', 4, 'x'],
  ['without a revision loses', undefined, 'b'],
])('an answer asked for before the choice %s', async (_, revision, expected) => {
  // Read before the choice, this is 0 while the entry moves on to 1, which marks the answer as
  // asked for too early. Such an answer needs a revision above the saved 3.
  const generation = store.generation(key)
  choose('b')
  await settled()
  saves[0]!.resolve({ revision: 3 })
  await settled()
  observe('x', revision, { generation })
  expect(shown()).toBe(expected)
})

test('after a save without revision only a notice may name another model', async () => {
  choose('b')
  await settled()
  saves[0]!.resolve({})
  await settled()
  // Without a revision to compare, 'a' could be the model from before the choice. The notice then
  // ends this state, so the same answer is taken two lines on.
  expect([observe('a'), shown()]).toEqual([false, 'b'])
  expect([observe('c', undefined, { notice: true }), shown()]).toEqual([true, 'c'])
  expect([observe('a'), shown()]).toEqual([true, 'a'])
})

test('a stored copy serves only while nothing else is known', () => {
  observe('stored', undefined, { cached: true })
  expect(shown()).toBe('stored')
  expect(observe('stored again', undefined, { cached: true })).toBe(false)
  // The second call changes nothing, the third is older than revision 2, and the last names the
  // same model but still reports its newer revision.
  expect([observe('a', 2), observe('a', 2), observe('b', 1), observe('a', 3)]).toEqual([
    true,
    false,
    false,
    true,
  ])
})

test('waiting lasts until the last save, and fails with one that fails', async () => {
  choose('b')
  const done = vi.fn()
  const failed = vi.fn()
  // The wait starts with only the save of 'b' in sight; it must look again after that one and find
  // 'c', which was chosen meanwhile.
  void store.flush((name) => name === key).then(done, failed)
  await store.flush((name) => name === 'other')
  await settled()
  choose('c')
  saves[0]!.resolve({ revision: 1 })
  await settled()
  expect(done).not.toHaveBeenCalled()
  saves[1]!.reject(new Error('refused'))
  await settled()
  expect(failed).toHaveBeenCalledWith(new Error('refused'))
})

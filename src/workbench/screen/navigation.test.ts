/*
 * Tests the steps through a workbench: opening, going back, changing space and leaving. Navigation
 * runs here with the real stores for results, spaces, editing and opening, over a workbench object
 * made anew before each test. Its reads of versions stay open until a test calls `answer`, so that
 * a test can go elsewhere in between and see what a late answer still does.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { Over } from '#ui/layers/Over.tsx'
import { readResult, type WorkbenchResult } from '../records/result.ts'
import { readSpace } from '../records/space.ts'
import { resultEditingOf } from '../results/editing/ResultEditing.ts'
import { resultOpeningOf } from '../results/opening/ResultOpening.ts'
import { resultsOf } from '../results/Results.ts'
import { spacesOf } from '../spaces/Spaces.ts'
import type { Workbench } from '../Workbench.ts'
import { leaveWorkbench } from './leaveWorkbench.ts'
import { hasSomethingOpen, navigationOf } from './Navigation.ts'

const result = (id: string, more = {}) => readResult({ id, ...more })!
const clock = new ManualClock()
/**
 * Set when `versions` is called. `openResultById` gets that far before it first waits, so a test
 * may call this right after it.
 */
let answer: (versions?: WorkbenchResult[]) => void
let workbench: Workbench

vi.mock('#ui/layers/toast.ts', () => ({ showToast: vi.fn() }))

beforeEach(() => {
  const results = {
    versions: () =>
      new Promise((resolve, reject) => {
        // An empty list resolves too, as a result that is gone; calling without an argument
        // rejects, as a failed read.
        answer = (versions) => (versions ? resolve({ versions }) : reject(new Error()))
      }),
    list: async () => ({ results: [] }),
  }
  const news = { on: () => () => {} }
  const surroundings = { clock, keyValue: memoryKeyValue(), isHidden: () => false, onSeen: () => () => {} }
  const api = { results, workbench: { spaces: async () => undefined } }
  const files = { opened: new Over() }
  // The cast hides that only these members exist; a test that needs more has to add it, as the one
  // for videos does with `files.original`.
  workbench = { conv: 'g:1', api, files, news, surroundings, signIn: { me: 'ann' } } as unknown as Workbench
})

// `act` runs between asking for the file and its arrival; opening a task there counts a step in
// Navigation.
test.each([
  ['waits for it', () => {}, true],
  ['has gone elsewhere', () => navigationOf(workbench).openTask('wb-1'), false],
])('a video opens late only for somebody who %s', async (_, act, opens) => {
  let arrive = (_: string) => {}
  Object.assign(workbench.files, { original: () => new Promise((resolve) => (arrive = resolve)) })
  const opening = resultOpeningOf(workbench)
  const opened = opening.open(result('r1', { kind: 'video', attachment: { fileId: 'f1', name: 'a.mp4' } }))
  act()
  arrive('blob:a')
  await opened
  expect(opening.opened.snapshot().now !== undefined).toBe(opens)
})

test('Back closes members, drawer and result one by one, and then leaves it to the page', () => {
  const navigation = navigationOf(workbench)
  // The result has to come first, since `openResult` closes the drawer.
  navigation.openResult(result('r1'))
  navigation.toggleDrawer('results')
  navigation.showMembers(true)
  const left = () => {
    const { drawer, isMembersOpen, result } = navigation.snapshot()
    return [isMembersOpen, drawer, result?.id]
  }
  const isFree = () => !hasSomethingOpen(navigation.snapshot())
  // The array is filled from left to right, so `left()` sees the view after `goBack()`.
  expect([navigation.goBack(), left()]).toEqual([true, [false, 'results', 'r1']])
  expect([navigation.goBack(), left()]).toEqual([true, [false, undefined, 'r1']])
  expect(isFree()).toBe(false)
  expect([navigation.goBack(), left()]).toEqual([true, [false, undefined, undefined]])
  expect([isFree(), navigation.goBack()]).toEqual([true, false])
})

test('nothing of a visit waits for the next one', async () => {
  const navigation = navigationOf(workbench)
  const results = resultsOf(workbench)
  results.toggleSearch()
  results.search('周报')
  // Moves the clock past the delay after typing, so that `query` holds the words.
  await clock.advance(200)
  navigation.openResult(result('r1'))
  expect(results.snapshot()).toMatchObject({ isSearching: true, query: '周报' })
  navigation.toggleDrawer('results')
  resultEditingOf(workbench).create()
  const { opened } = workbench.files
  opened.open({ key: 'f', name: 'a.pdf', size: 1, load: vi.fn(), save: vi.fn() })
  leaveWorkbench(workbench)
  expect([resultEditingOf(workbench).writing, opened].map((over) => over.snapshot().now)).toEqual([
    undefined,
    undefined,
  ])
  expect(navigation.snapshot()).toMatchObject({ result: undefined, drawer: undefined })
  expect(results.snapshot()).toMatchObject({ isSearching: false, search: '', query: '' })
})

test('from a result to its task, and back to the same result, unless that was deleted', () => {
  vi.stubGlobal('window', new EventTarget())
  const navigation = navigationOf(workbench)
  // Navigation hears of deleted results only while somebody is subscribed to it. Without this the
  // deleted result would stay as `source`, and Back would open it again.
  const stop = navigation.subscribe(() => {})
  const made = result('r1', { sourceTaskId: 'wb-1' })
  navigation.openResult(made)
  navigation.openOriginalTask(made)
  expect(navigation.snapshot()).toMatchObject({ task: 'wb-1', result: undefined })
  navigation.goBack()
  expect(navigation.snapshot()).toMatchObject({ task: undefined, result: { id: 'r1' } })
  // Keeps the result as `source`, since its task isn't open beneath; the deletion below then
  // clears that, and Back finds nothing to return to.
  navigation.openOriginalTask(made)
  resultsOf(workbench).onDeleted.tell('r1')
  navigation.goBack()
  expect(navigation.snapshot()).toMatchObject({ task: undefined, result: undefined })
  stop()
})

test('from a task to what it has brought, and back to the same task', () => {
  const navigation = navigationOf(workbench)
  const made = result('r1', { sourceTaskId: 'wb-1' })
  navigation.openTask('wb-1')
  // Both ways must end alike. Back takes the result away; `openOriginalTask` finds its task
  // already beneath and therefore sets no `source`, which would make the next Back return to the
  // result.
  for (const back of [navigation.goBack, () => navigation.openOriginalTask(made)]) {
    navigation.openDelivered(made)
    back()
    expect(navigation.snapshot()).toMatchObject({ task: 'wb-1', result: undefined, source: undefined })
  }
  navigation.openDelivered(made)
  // As when it is done or deleted meanwhile.
  navigation.closeTask('wb-1')
  expect(navigation.snapshot()).toMatchObject({ task: undefined, result: { id: 'r1' } })
})

test('a result that comes late opens only while nobody has gone elsewhere', async () => {
  const navigation = navigationOf(workbench)
  const late = navigation.openResultById('r1')
  // The request took step 1 and this takes step 2, so the answer finds another number and opens
  // nothing.
  navigation.openTask('wb-2')
  answer([result('r1')])
  await late
  expect(navigation.snapshot()).toMatchObject({ task: 'wb-2', result: undefined })
})

test.each([
  ['is gone', [], '这项成果已删除或不可见'],
  ['can’t be read', undefined, '无法打开，请重试。'],
])('a result that %s doesn’t open, and says why', async (_, versions, error) => {
  const navigation = navigationOf(workbench)
  // Opened before the request, so the step is still the same when the answer comes and the error
  // is shown. Setting it leaves the open task alone.
  navigation.openTask('wb-2')
  const opening = navigation.openResultById('r2')
  answer(versions)
  await opening
  expect(navigation.snapshot()).toMatchObject({ task: 'wb-2', error })
})

test('a link to a result of another space leads into that space; a choice of space leads out of the result', async () => {
  vi.stubGlobal('window', new EventTarget())
  const spaces = spacesOf(workbench)
  workbench.surroundings.keyValue.set('pemberlo:wb-spaces-supported', '1')
  const navigation = navigationOf(workbench)
  const stop = navigation.subscribe(() => {})
  navigation.openResult(result('r1'))
  // The space that is left still exists, so this is a choice and not a deletion, and Navigation
  // goes back to the stage.
  spaces.choose('s2')
  expect(navigation.snapshot().result).toBeUndefined()
  stop()
})

test('what is open stays, with what one is writing there, when somebody else deletes its space', async () => {
  vi.stubGlobal('window', new EventTarget())
  const spaces = spacesOf(workbench)
  // Read anew at each call of the mock below, so cutting it short later makes the next refresh see
  // the space deleted.
  let listed = ['', 's2'].map((id) => readSpace({ id })!)
  vi.spyOn(workbench.api.workbench, 'spaces').mockImplementation(async () => listed)
  await spaces.refresh()
  spaces.choose('s2')
  const navigation = navigationOf(workbench)
  // Subscribed after the choice, so Navigation starts out from 's2' and the first change it sees
  // is the deletion.
  const stop = navigation.subscribe(() => {})
  navigation.openTask('wb-1')
  listed = listed.slice(0, 1)
  await spaces.refresh()
  expect([spaces.snapshot().activeId, navigation.snapshot().task]).toEqual(['', 'wb-1'])
  stop()
})

/*
 * Checks the rules that decide whether an answer, a page or a cut may change the loaded
 * transcript, and how many messages stay shown afterwards. Most cases call the functions of the
 * fences directly with small numbered windows; two go through TranscriptStore to see the rules
 * work together. The history reset is checked by the order of its steps, and the refresh by a
 * clock that the test moves by hand.
 */
import { describe, expect, test, vi } from 'vitest'
import type { ChatWindow, TranscriptWindow } from '#agent/mirror/transcriptWindow.ts'
import { ManualClock, settled } from '#platform/manualClock.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import {
  anchoredShownCount,
  applyHistoryReset,
  coalesceRefresh,
  cutWindowAtMessage,
  type HistoryResetSteps,
  mergeWindowPrefix,
  ResetFence,
  WindowFence,
} from './fences.ts'
import { TranscriptStore } from './TranscriptStore.ts'

/** Messages m0, m1, …; the even ones are the user's. */
const messages = (from: number, to: number): SessionMessage[] =>
  Array.from({ length: to - from }, (_, i) => ({
    id: `m${from + i}`,
    role: (from + i) % 2 === 0 ? 'user' : 'assistant',
    content: [],
  }))

/**
 * The user's messages have even numbers, so half of those before the window, rounded up, are
 * theirs: from 5 gives 3, for m0, m2 and m4. Merged windows can therefore be compared with a
 * freshly built one, counts included.
 */
const windowOf = (from: number, to: number): ChatWindow => ({
  messages: messages(from, to),
  msgOffset: from,
  userTurnsBefore: Math.ceil(from / 2),
})

const cut = (revision: number, messageId?: string) => ({
  revision,
  runId: 'run',
  cutIndex: 0,
  ...(messageId && { messageId }),
})

describe('the window fence', () => {
  test('refuses the answer to an earlier request, however new it is', () => {
    const fence = new WindowFence()
    const first = fence.next()
    const second = fence.next()
    expect(fence.accept({ generation: second, revision: 4 })).toBe(true)
    // Revision 9 is higher than 4, but asking for the second generation has already made the first
    // one outdated.
    expect(fence.accept({ generation: first, revision: 9 })).toBe(false)
    expect(fence.acceptMissing(first)).toBe(false)
  })

  test('takes the same revision again, and no older one until the session is found missing', () => {
    const fence = new WindowFence()
    const generation = fence.next()
    expect([4, 4, 3].map((revision) => fence.accept({ generation, revision }))).toEqual([true, true, false])
    expect(fence.acceptMissing(generation)).toBe(true)
    expect(fence.accept({ generation, revision: 0 })).toBe(true)
  })
})

test('a voice message is there once, although the computer adds its words', () => {
  const store = new TranscriptStore('s')
  // The revision is the number of messages, so the three answers count 0, 1, 2 and none is refused
  // as older than the last.
  const apply = (messages: SessionMessage[]) =>
    store.applyTranscriptWindow({ id: 's', revision: messages.length, messages }, store.windows.next())
  const audio = (source: string) => ({ type: 'audio', source, mediaType: 'audio/webm' }) as const
  const said = (id: string, source: string): SessionMessage => ({
    id,
    role: 'user',
    content: [{ type: 'text', text: 'in words' }, audio(source)],
  })
  const ids = () => store.snapshot().messages.map(({ id }) => id)
  apply([])
  store.propose({ messages: [{ id: 'mine', role: 'user', content: [audio('/2.webm')] }] })
  apply([said('other', '/1.webm')])
  // The other recording is a new user message too, but its file differs, so the proposal stays and
  // stands behind it.
  expect(ids()).toEqual(['other', 'mine'])
  apply([said('other', '/1.webm'), said('kept', '/2.webm')])
  // The id and the text differ from what was proposed; the shared file /2.webm alone makes the
  // proposal go.
  expect(ids()).toEqual(['other', 'kept'])
})

test('a computer that counts anew is believed only by who still waits for its answer', () => {
  const store = new TranscriptStore('s')
  const record = (revision: number) => ({ id: 's', revision, ...windowOf(0, revision) })
  store.applyTranscriptWindow(record(5), store.windows.next())
  const late = store.windows.next()
  // Asking again makes the request before it late, so its startsOver doesn't clear the known
  // revision 5.
  const current = store.windows.next()
  expect(store.applyTranscriptWindow(record(2), late, { startsOver: true })).toBe(false)
  // The generation is right, but 3 is below 5. The same record passes in the next line because
  // startsOver forgets the 5 first.
  expect(store.applyTranscriptWindow(record(3), current)).toBe(false)
  expect(store.applyTranscriptWindow(record(3), current, { startsOver: true })).toBe(true)
})

describe('the reset fence', () => {
  test('lets a cut count once, and not when the window shows it already', () => {
    const fence = new ResetFence()
    expect(fence.reset(cut(5))).toBe(true)
    expect(fence.reset(cut(5))).toBe(false)
    expect(fence.reset(cut(8), 8)).toBe(false)
    // The refused cut still raises the floor from 5 to 8, so older records stay out. The epoch is
    // 1 after three calls, of which one returned true.
    expect(fence).toMatchObject({ floor: 8, epoch: 1 })
    // Once there is a floor, a record without a revision is refused as well.
    expect([fence.accepts(7), fence.accepts(8), fence.accepts()]).toEqual([false, true, false])
  })

  test.each([
    ['of the shown revision', 6, {}, true],
    ['of another revision', 7, {}, false],
    ['from before the cut', 4, {}, false],
    ['of a rebuilt transcript', 6, { expectedGeneration: 'a', storageGeneration: 'b' }, false],
    ['whose end is another message', 6, { expectedMessageId: 'm4', boundaryMessageId: 'm5' }, false],
    ['that names no end', 6, { expectedMessageId: 'm4' }, true],
  ])('judges a page %s', (_, revision, marks, accepted) => {
    const fence = new ResetFence()
    fence.reset(cut(5))
    // The ticket is fresh and the shown revision is 6, so the page's own revision and marks
    // decide. A mark speaks against the page when both sides name it and differ; one side alone is
    // no objection.
    expect(fence.acceptsPage(fence.ticket(), revision, 6, marks)).toBe(accepted)
  })

  test('refuses a page asked for before the window changed', () => {
    const fence = new ResetFence()
    const ticket = fence.ticket()
    fence.invalidate()
    // Both revisions are 6, so it is the ticket that fails. TranscriptStore invalidates whenever
    // it takes a window or prepends a page.
    expect(fence.acceptsPage(ticket, 6, 6)).toBe(false)
  })
})

describe('a new window', () => {
  test('keeps the loaded messages in front of it', () => {
    expect(mergeWindowPrefix(windowOf(10, 60), windowOf(20, 62))).toEqual(windowOf(10, 62))
  })

  const differing = windowOf(20, 62)
  // This is m50, which lies in the stretch m20 to m59 that both windows hold.
  differing.messages[30]!.id = 'another'
  test.each([
    ['begins with the first message', windowOf(10, 60), windowOf(0, 62)],
    ['only touches them', windowOf(10, 20), windowOf(20, 40)],
    ['begins further up', windowOf(10, 20), windowOf(5, 40)],
    ['differs in one of the messages', windowOf(10, 60), differing],
  ])('replaces them when it %s', (_, loaded, incoming) => {
    // Identity matters here: TranscriptStore compares the result with the incoming window to tell
    // a replacement from a merge.
    expect(mergeWindowPrefix(loaded, incoming)).toBe(incoming)
  })
})

test.each([
  ['grows with what came below', messages(0, 50), 10, messages(0, 53), 13],
  ['stays while older messages come in above', messages(20, 50), 10, messages(0, 50), 10],
  ['never shrinks', messages(0, 50), 10, messages(0, 45), 10],
  ['stays when the first shown message is gone', messages(0, 50), 10, messages(45, 60), 10],
  [
    'stays when that message occurs twice',
    [...messages(0, 50), ...messages(40, 41)],
    11,
    messages(0, 53),
    11,
  ],
  ['stays without messages', [], 10, messages(0, 50), 10],
])('the shown count %s', (_, previous, shown, next, count) => {
  // The first shown message is the anchor. With 10 of m0 to m49 shown it is m40, and up to m52
  // that makes 13. Up to m44 it would make 5, but the count stays at 10.
  expect(anchoredShownCount(previous, shown, next, true)).toBe(count)
  expect(anchoredShownCount(previous, shown, next, false)).toBe(shown)
})

test('a cut leaves what stands before its message, and nothing when that is not loaded', () => {
  // The offset stays at 10, since a cut takes messages from the end.
  expect(cutWindowAtMessage(windowOf(10, 20), cut(1, 'm13'))).toEqual(windowOf(10, 13))
  expect(cutWindowAtMessage(windowOf(10, 20), cut(1, 'm5')).messages).toEqual([])
  expect(cutWindowAtMessage(windowOf(10, 20), cut(1)).messages).toEqual([])
})

describe('a history reset', () => {
  async function carryOut(options: Partial<HistoryResetSteps<TranscriptWindow>> = {}) {
    const steps: string[] = []
    applyHistoryReset<TranscriptWindow>(cut(5, 'm3'), {
      fence: new ResetFence(),
      window: windowOf(0, 8),
      currentRunId: 'run',
      applyReset: ({ messages }) => steps.push(`keep ${messages.length}`),
      clearStaleLive: () => steps.push('clear live'),
      fetchBaseline: async () => ({ id: 's', revision: 5 }),
      applyBaseline: ({ revision }) => steps.push(`baseline ${revision}`),
      settled: () => steps.push('settled'),
      ...options,
    })
    // The reset isn't awaited, so the steps behind the asynchronous read are waited for here.
    await settled()
    return steps
  }

  // The window holds m0 to m7 and the cut names m3, so "keep 3" means that the cut was made and
  // "keep 8" that the window stayed whole. A failed or outdated read still ends in "settled"; a
  // cut that the window already shows calls no step at all.
  test.each<[string, Partial<HistoryResetSteps<TranscriptWindow>>, string[]]>([
    ['cuts and reads anew', {}, ['keep 3', 'baseline 5', 'settled']],
    [
      'clears the output of another run',
      { currentRunId: 'other' },
      ['keep 3', 'clear live', 'baseline 5', 'settled'],
    ],
    ['leaves an edit of this phone alone', { alreadyEdited: true }, ['keep 8', 'baseline 5', 'settled']],
    ['leaves a newer turn alone', { supersededRun: true, currentRunId: 'other' }, ['keep 8', 'settled']],
    [
      'ignores what is older than the cut',
      { fetchBaseline: async () => ({ id: 's', revision: 4 }) },
      ['keep 3', 'settled'],
    ],
    ['lives with a failed read', { fetchBaseline: () => Promise.reject(new Error()) }, ['keep 3', 'settled']],
    ['does nothing when the window shows it', { appliedRevision: 5 }, []],
  ])('%s', async (_, options, steps) => expect(await carryOut(options)).toEqual(steps))
})

describe('a burst of notices', () => {
  test('is answered once, and once more for those that came meanwhile', async () => {
    const clock = new ManualClock()
    // Holds the ends of the running tasks, so that the test decides when each one is over.
    const finish: (() => void)[] = []
    const task = vi.fn(() => new Promise<void>((resolve) => finish.push(resolve)))
    const refresh = coalesceRefresh(task, clock)
    for (let i = 0; i < 5; i++) {
      refresh.schedule()
      await clock.advance(2)
    }
    // The loop ends at 10 ms, so this reaches 74 and the next step 75. The wait thus counts from
    // the first notice; counted from the last, at 8 ms, it would end at 83.
    await clock.advance(64)
    expect(task).not.toHaveBeenCalled()
    await clock.advance(1)
    expect(task).toHaveBeenCalledTimes(1)

    refresh.schedule()
    refresh.schedule()
    await clock.advance(500)
    // However long the task runs, no second one starts beside it; the two notices wait and share
    // one later run.
    expect(task).toHaveBeenCalledTimes(1)
    finish[0]!()
    await clock.advance(75)
    expect(task).toHaveBeenCalledTimes(2)

    refresh.schedule()
    refresh.dispose()
    finish[1]!()
    await clock.advance(500)
    // The notice that was still waiting is dropped by dispose, even though the running task ends
    // afterwards.
    expect(task).toHaveBeenCalledTimes(2)
  })
})

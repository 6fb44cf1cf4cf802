/*
 * Runs whole conversations against a store in memory, a clock moved by hand and an answer that
 * each test sets. Threads built over the same store stand for other windows or for the app started
 * again, so whatever a second one shows must have been written by the first. The later groups
 * check the stored form, the wording of failures and the orb's geometry directly, without a
 * thread.
 */
import { beforeEach, describe, expect, it, test, vi } from 'vitest'
import { type KeyValueStore, memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import type { AssistantAsk, AssistantReply } from '../records/assistant.ts'
import { AssistantThread } from './AssistantThread.ts'
import { assistantErrorText } from './askAssistant.ts'
import {
  assistantScopeKey,
  forgetAssistantThreads,
  KeptThreads,
  parseAssistantThreadsStore,
} from './KeptThreads.ts'
import { sanitizeAssistantMessage } from './messages.ts'
import { draggedPoint, droppedPosition, loadOrbPosition, restingPoint, saveOrbPosition } from './orbPlace.ts'

const scope = assistantScopeKey('g:1', ' w1 ', ' Alice ')
const tr = (chinese: string) => chinese
const reply = (answer: string, more: Partial<AssistantReply> = {}): AssistantReply => ({
  answer,
  actions: [],
  ...more,
})

/**
 * Shared by the helpers below and set anew before each test. The threads look up the answer and
 * the sign-in at the moment they need them, so a test can change either halfway.
 */
let store: KeyValueStore
let clock: ManualClock
let isSignedIn: boolean
let asked: { body: AssistantAsk; signal: AbortSignal }[]
let answer: () => Promise<AssistantReply | undefined>
let otherWindow: (key: string | undefined, value: string | undefined) => void
const onActions = vi.fn()

beforeEach(() => {
  store = memoryKeyValue()
  clock = new ManualClock()
  isSignedIn = true
  asked = []
  answer = async () => reply('好的')
  onActions.mockClear()
  agreeToAi()
})

/**
 * Each call makes a new thread with its own KeptThreads. With the default store they share nothing
 * but what is stored and the clock.
 */
const threadOf = (of = scope, kept = store) =>
  new AssistantThread({
    scope: of,
    workbenchId: 'w1',
    kept: new KeptThreads(kept, 'alice'),
    clock,
    isCurrent: () => isSignedIn,
    // Only the latest listener is held, so otherWindow speaks to the thread that began to watch
    // last.
    watch: (listener) => {
      otherWindow = listener
      return () => {}
    },
    onHidden: () => () => {},
    ask: (body, { signal }) => {
      asked.push({ body, signal })
      return answer()
    },
    onActions,
    // English here while tr leaves Chinese as it is: the history describes pictures in English,
    // but failure texts stay Chinese.
    locale: () => 'en',
    tr,
  })

/** An answer that comes when the test wants it. */
function later() {
  // These do nothing until the question is asked, for only then does answer() put the real pair in
  // their place. Each later() has its own pair, so an earlier question can still be settled after
  // answer is replaced.
  let settle = { come: (_: AssistantReply) => {}, fail: (_: Error) => {} }
  answer = () =>
    new Promise((come, fail) => {
      settle = { come, fail }
    })
  return {
    come: (text: string) => settle.come(reply(text)),
    fail: (text: string) => settle.fail(new Error(text)),
  }
}

const texts = (thread: AssistantThread) => thread.snapshot().messages.map(({ text }) => text)

describe('a question', () => {
  it('goes with what was said before, failures left out', async () => {
    const thread = threadOf()
    const images = ['a', 'b', 'b', 'c', 'd', 'e'].map((fileId) => ({ fileId, name: `${fileId}.png` }))
    await thread.ask({ text: ' see ', images })
    // Stays in force for the third question as well, which is why that one ends in a failure too.
    answer = async () => Promise.reject(new Error('Error: 503 Service unavailable'))
    await thread.ask({ text: 'and?' })
    await thread.ask({ text: 'now?' })
    expect(asked[0]!.body).toEqual({
      workbenchId: 'w1',
      question: 'see',
      history: [],
      fileIds: ['a', 'b', 'c', 'd'],
      locale: 'en',
    })
    // The second question is told although it failed; its failure text is not.
    expect(asked[2]!.body.history).toEqual([
      { role: 'user', text: 'see\n[Attached 4 image(s): a.png, b.png, c.png, d.png]' },
      { role: 'assistant', text: '好的' },
      { role: 'user', text: 'and?' },
    ])
    expect(thread.snapshot().messages.at(-1)).toMatchObject({
      text: 'Service unavailable',
      error: true,
      retryQuestion: 'now?',
    })
  })

  it('that is sent again, or suggested, leaves alone what is being typed', async () => {
    const thread = threadOf()
    // The 403 leaves the way open for an immediate retry, while the bare network error in the next
    // test first calls for sawTasks.
    answer = async () => Promise.reject(Object.assign(new Error('没有权限'), { status: 403 }))
    await thread.ask({ text: 'old', images: [{ fileId: 'f1', name: 'a.png' }] })
    thread.setDraft('typed')
    answer = async () => reply('好的')
    const failure = thread.snapshot().messages.at(-1)!
    expect(await thread.retry(failure)).toBe(true)
    expect([asked.at(-1)!.body.fileIds, thread.snapshot().draft]).toEqual([['f1'], 'typed'])
    // Nobody sends it a second time by the same button.
    expect(thread.snapshot().messages[1]).not.toHaveProperty('retryQuestion')
    // A question passed to ask() leaves the draft alone; send() below takes the draft itself and
    // empties it.
    await thread.ask({ text: 'suggested' })
    expect(thread.snapshot().draft).toBe('typed')
    await thread.send()
    expect([asked.at(-1)!.body.question, thread.snapshot().draft]).toEqual(['typed', ''])
  })

  it('whose answer was lost is sent again only after a look at the tasks, also by another window', async () => {
    answer = async () => Promise.reject(new Error('网络错误'))
    await threadOf().ask({ text: '新建任务：核对库存' })
    // Told even though the question failed, as the order may have been carried out before the
    // answer was lost.
    expect(onActions).toHaveBeenCalledOnce()
    const thread = threadOf()
    const last = () => thread.snapshot().messages.at(-1)!
    expect(last()).toMatchObject({ text: '网络错误', mayBeDone: true })
    // The count is read after the retry has settled, so 1 proves that the refused retry sent
    // nothing.
    expect([await thread.retry(last()), asked.length]).toEqual([false, 1])
    thread.sawTasks(last())
    // A new thread sees the change without the clock moving, so sawTasks has to write at once. It
    // takes away only the doubt: the question can still be retried below.
    expect(threadOf().snapshot().messages.at(-1)).not.toHaveProperty('mayBeDone')
    await thread.retry(last())
    expect(asked.map(({ body }) => body.question)).toEqual(['新建任务：核对库存', '新建任务：核对库存'])
  })

  it.each([
    ['an order', '新建任务：核对库存', true],
    ['a suggested question', '大家最近产出了哪些最新成果？', undefined],
  ])('%s that is stopped may be done all the same', async (_, text, mayBeDone) => {
    // Nobody settles this answer, so stop() alone ends the question.
    later()
    const thread = threadOf()
    void thread.ask({ text })
    thread.stop()
    expect(thread.snapshot().messages.at(-1)).toMatchObject({ text: '已停止', retryQuestion: text })
    expect(thread.snapshot().messages.at(-1)?.mayBeDone).toBe(mayBeDone)
    expect(onActions).toHaveBeenCalledTimes(mayBeDone ? 1 : 0)
  })

  it('without an answer text has failed', async () => {
    const thread = threadOf()
    // A reply that is missing altogether goes the same way as a rejected one, with the general
    // sentence as its text.
    answer = async () => undefined
    expect(await thread.ask({ text: 'hi' })).toBe(false)
    expect(thread.snapshot()).toMatchObject({ startedAt: undefined, unreadError: true })
    expect(texts(threadOf())).toEqual(['hi', '工作台小助手暂时不可用，请稍后重试。'])
  })

  it.each([
    ['stopped', (thread: AssistantThread) => thread.stop(), ['hi', '已停止']],
    ['cleared', (thread: AssistantThread) => thread.clear(), []],
  ])('that was %s gets no late answer', async (_, end, left) => {
    const { come } = later()
    const thread = threadOf()
    const asking = thread.ask({ text: 'hi' })
    // One question at a time: the second is refused and leaves no message, as the expected texts
    // show.
    expect(await thread.ask({ text: 'twice' })).toBe(false)
    end(thread)
    expect(thread.snapshot().startedAt).toBeUndefined()
    come('late')
    // The question resolves to false and its signal is aborted in both cases, so the late text
    // finds nobody waiting for it.
    expect([await asking, texts(thread), asked[0]!.signal.aborted]).toEqual([false, left, true])
  })

  it('tells the workbench only of what was done', async () => {
    const thread = threadOf()
    // One action is reported each time, and its ok alone decides whether the workbench hears of
    // it.
    const did = (ok: boolean) => reply('x', { actions: [{ tool: 't', label: 'l', ok }] })
    answer = async () => did(false)
    await thread.ask({ text: 'a' })
    expect(onActions).not.toHaveBeenCalled()
    answer = async () => did(true)
    await thread.ask({ text: 'b' })
    expect(onActions).toHaveBeenCalledOnce()
  })
})

test('a question during which the app ended may be done, and says so once no answer can come', async () => {
  later()
  // Left open on purpose, as if the app had ended here: the next thread finds a question in the
  // store with nothing behind it.
  void threadOf().ask({ text: '发周报' })
  const again = threadOf()
  again.subscribe(() => {})
  await clock.advance(100_000)
  expect(texts(again)).toEqual(['发周报'])
  // That makes 120 seconds in all. At 100 an answer was still possible; now exactly one failure
  // stands behind the question, though two threads share the clock.
  await clock.advance(20_000)
  expect(again.snapshot().messages.slice(1)).toMatchObject([{ error: true, mayBeDone: true }])
})

test('answers count as unread while nobody looks', async () => {
  const thread = threadOf()
  await thread.ask({ text: 'a' })
  await thread.ask({ text: 'b' })
  expect(thread.snapshot().unreadCount).toBe(2)
  // Looking also clears the two that were unread, since the count is 0 after the third answer.
  const hide = thread.show()
  await thread.ask({ text: 'c' })
  expect(thread.snapshot().unreadCount).toBe(0)
  hide()
  // Repeated because a cleanup may run twice; the next answer must still count as one unread.
  hide()
  await thread.ask({ text: 'd' })
  expect(thread.snapshot().unreadCount).toBe(1)
})

describe('on the phone', () => {
  it('each conversation is found again, whichever were looked at meanwhile', async () => {
    await threadOf().ask({ text: 'mine' })
    // Ten other conversations, g:5 to g:14, each with a draft, so that the first has to outlast
    // them in the store.
    for (let at = 0; at < 10; at++) threadOf(`["alice","g:${at + 5}",""]`).setDraft('other')
    await clock.advance(1000)
    threadOf().setDraft('half')
    await clock.advance(1000)
    expect([texts(threadOf()), threadOf().snapshot().draft]).toEqual([['mine', '好的'], 'half'])
  })

  it('nothing is written after the sign-out', async () => {
    const { fail } = later()
    const thread = threadOf()
    thread.setDraft('secret')
    const asking = thread.ask({ text: 'hi' })
    thread.setDraft('more')
    isSignedIn = false
    forgetAssistantThreads({ username: 'Alice' }, store)
    fail('请先登录')
    await asking
    // Gives a draft write that is still waiting the time to run. Neither it nor the late failure
    // may bring back what signing out removed.
    await clock.advance(1000)
    expect(store.keys()).toEqual([])
  })

  it('a cleared conversation leaves its draft alone, and nothing without one', async () => {
    const thread = threadOf()
    await thread.ask({ text: 'hi' })
    thread.setDraft('next')
    thread.clear()
    expect([texts(threadOf()), threadOf().snapshot().draft]).toEqual([[], 'next'])
    thread.setDraft('')
    await clock.advance(1000)
    expect([texts(threadOf()), threadOf().snapshot().draft]).toEqual([[], ''])
  })

  it('two windows lose nothing of each other, and what one has cleared stays gone', async () => {
    const [one, other] = [threadOf(), threadOf()]
    const { come } = later()
    const asking = one.ask({ text: 'first' })
    answer = async () => reply('B')
    await other.ask({ text: 'second' })
    come('A')
    await asking
    // joinMessages gives this order from an own copy of first, A and another of first, second, B:
    // second goes behind first, B behind second, and A is pushed to the end.
    expect(texts(threadOf())).toEqual(['first', 'second', 'B', 'A'])

    const late = later()
    const waiting = one.ask({ text: 'third' })
    other.clear()
    // The answer belongs to a question that the other window has cleared, so it must not bring the
    // conversation back, here or in the store.
    late.come('C')
    await waiting
    expect([texts(one), texts(threadOf())]).toEqual([[], []])
  })

  it('the ones that rested longest go when room is short', () => {
    const kept = new KeptThreads(store, 'alice')
    const stored = () => [...parseAssistantThreadsStore(store.get(kept.key)).keys()]
    // Times run from 0 to 29 and 24 conversations stay, newest first: s29 down to s6, with s0 to
    // s5 gone.
    for (let at = 0; at < 30; at++) kept.write(`s${at}`, { messages: [], draft: 'x', updatedAt: at })
    expect([stored().length, stored()[0], stored().at(-1)]).toEqual([24, 's29', 's6'])

    const long = { id: 'a', role: 'user' as const, text: 'x'.repeat(10_000), at: 1 }
    // Ten texts of 10,000 characters make about 100,000 for each conversation. One of that size is
    // kept, two are too many, and the newer wins.
    const messages = Array.from({ length: 10 }, () => long)
    kept.write('old', { messages, draft: '', updatedAt: 40 })
    kept.write('new', { messages, draft: '', updatedAt: 50 })
    expect(stored()).toEqual(['new'])

    // Refuses any text of 1,000 characters or more, like a device that is full. The big
    // conversation has to go before the small new one can be written.
    const full = { ...store, set: (key: string, text: string) => text.length < 1000 && store.set(key, text) }
    new KeptThreads(full, 'alice').write('last', { messages: [], draft: 'x', updatedAt: 60 })
    expect(stored()).toEqual(['last'])
  })

  it('other windows are followed, but what is typed here stays', () => {
    const thread = threadOf()
    thread.subscribe(() => {})
    thread.setDraft('here')
    const message = { id: 'a-1', role: 'assistant', text: 'there', at: 1 }
    // One millisecond ahead of this window's clock, so the other copy is the newer one and still
    // may not replace the draft.
    const stored = { messages: [message], draft: 'theirs', updatedAt: clock.now() + 1 }
    const { key } = new KeptThreads(store, 'alice')
    otherWindow(key, JSON.stringify({ v: 1, scopes: { [scope]: stored } }))
    expect([texts(thread), thread.snapshot()]).toMatchObject([['there'], { draft: 'here', unreadCount: 1 }])
    // No key means that the whole store was emptied: messages and the unread count go, the draft
    // being typed stays.
    otherWindow(undefined, undefined)
    expect([texts(thread), thread.snapshot()]).toMatchObject([[], { draft: 'here', unreadCount: 0 }])
  })

  it('what can’t be read is left out', () => {
    // Here the list is cut to four before repeats and empty ids are dropped, so a, a, "", b leaves
    // a and b, and c and d aren't reached. cleanQuestion does it the other way round.
    const images = ['a', 'a', '', 'b', 'c', 'd'].map((fileId) => ({ fileId, name: ' ', thumb: 'blob:1' }))
    expect(sanitizeAssistantMessage({ id: 'u', role: 'user', text: ' ', at: 1, images })).toEqual({
      id: 'u',
      role: 'user',
      text: ' ',
      at: 1,
      images: [
        { fileId: 'a', name: 'image' },
        { fileId: 'b', name: 'image' },
      ],
    })
    // Blank text passes only for a user's message with pictures.
    expect(sanitizeAssistantMessage({ role: 'assistant', text: ' ', images })).toBeUndefined()
    expect(sanitizeAssistantMessage({ role: 'system', text: 'x' })).toBeUndefined()
    // 11,998 letters and two emoji of two units each make 12,002. The cut leaves 11,999 units for
    // text, which would halve the first emoji, so it goes whole and the "…" follows the letters.
    expect(sanitizeAssistantMessage({ role: 'user', text: `${'x'.repeat(11_998)}😀😀` })?.text).toBe(
      `${'x'.repeat(11_998)}…`,
    )
    expect(parseAssistantThreadsStore('{"v":2,"scopes":{"a":{"draft":"x"}}}').size).toBe(0)
    // An entry that isn't a record is skipped without losing its neighbours.
    expect(parseAssistantThreadsStore('{"v":1,"scopes":{"a":{"draft":"x"},"b":7}}').size).toBe(1)
  })
})

test.each([
  ['Error: 503 Service unavailable', 'Service unavailable'],
  ['HTTP 502', 'HTTP 502'],
  ['', '工作台小助手暂时不可用，请稍后重试。'],
])('the failure "%s" reads "%s"', (message, text) =>
  expect(assistantErrorText(new Error(message), tr)).toBe(text),
)

describe('the orb', () => {
  const room = { width: 390, height: 800, isWide: false, covered: { top: 0, bottom: 0 }, floor: 0 }

  it('goes to the nearer side, and is found there again on a screen of any size', () => {
    // Nothing is stored, so a narrow screen starts at the left with 0.86. The range runs from 64
    // to 800 - 52 - 94 = 654, and 64 + 590 × 0.86 gives 571.
    expect(restingPoint(room, loadOrbPosition(store, false))).toEqual({ x: 14, y: 571 })
    // The drag stops at y 654, the full way down, which is kept as 0.98. The orb's middle, 250 +
    // 26 = 276, lies past half the width, 195, hence the right side.
    const dropped = droppedPosition(room, draggedPoint(room, { x: 250, y: 5000 }))
    expect(dropped).toEqual({ side: 'right', yRatio: 0.98 })
    saveOrbPosition(store, dropped)
    // Loading allows at most 0.95. At height 400 the range ends at 254, so y is 64 + 190 × 0.95,
    // rounded to 245; a floor of 200 ends it at 148 and gives 144.
    const position = loadOrbPosition(store, false)
    expect(position).toEqual({ side: 'right', yRatio: 0.95 })
    // The keyboard takes half of the room.
    expect(restingPoint({ ...room, height: 400 }, position)).toEqual({ x: 324, y: 245 })
    // So does a long comment.
    expect(restingPoint({ ...room, height: 400, floor: 200 }, position)).toEqual({ x: 324, y: 144 })
  })

  it('starts anew where nothing sound is stored', () => {
    // Each field is judged by itself: the unknown side falls back to the wide default, while the
    // ratio 2 is a number and is only brought down to 0.95.
    store.set('tovra.wbAssistant.pos.v1', '{"side":"top","yRatio":2}')
    expect(loadOrbPosition(store, true)).toEqual({ side: 'right', yRatio: 0.95 })
    // Text that can't be parsed leaves no ratio to clamp, so the wide default of 0.9 applies.
    store.set('tovra.wbAssistant.pos.v1', '[')
    expect(loadOrbPosition(store, true)).toEqual({ side: 'right', yRatio: 0.9 })
  })
})

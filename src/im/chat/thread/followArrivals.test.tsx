/*
 * Runs followArrivals against hand-made visits that hold just the fields it reads. Each test keeps
 * the thread's rows in a variable that the snapshot reads anew, so it has to be changed before
 * `arrived` is called, as when a thread has already taken its messages in. What is told shows in
 * the replaced `announce`; what moves shows in a count of scrolls and in the start of the drawn
 * window.
 */
import { expect, test, vi } from 'vitest'
import { setLocale } from '#i18n/locale.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { announce } from '#ui/announce.ts'
import { ThreadPosition } from '#ui/thread/ThreadPosition.ts'
import type { ChatVisit } from '../ChatVisit.ts'
import { followArrivals } from './followArrivals.ts'
import { ThreadWindow } from './ThreadWindow.ts'

/**
 * Places count from 1, and the same place gets the same id in each call. So upTo(59) continues
 * upTo(58) for code that compares ids and places, though its objects are new.
 */
const upTo = (last: number) =>
  Array.from({ length: last }, (_, at) => ({ seq: at + 1, id: `m${at + 1}`, sender: 'lin' }) as ImMessage)

// Vitest lifts this above the imports, so followArrivals gets the replaced function too. All tests
// here share it, which is why those that count its calls clear it first.
vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))

const picture = JSON.stringify({ fileId: 'p', name: 'a.png', size: 1 })

/**
 * With place 0 it doesn't count as the newest message of the relay, even when it is the last row.
 */
const unsent = { seq: 0, id: 'unsent', sender: 'ann', local: 'sending' } as ImMessage
const failed = { ...unsent, local: 'failed' } as ImMessage

// More than three at once count as a lot: of four, the number and only the last are told. `me:`
// marks a message of one's own, and an empty text becomes a picture, whose preview stands in for
// the words.
test.each<[string, string[], string, (readonly ImMessage[])?, (readonly ImMessage[])?]>([
  ['each of a few', ['改到七点', '不对，八点', '带上票'], '改到七点\n不对，八点\n带上票'],
  ['how many of a lot there are, and the last', ['一', '二', '三', '四'], '4 条新消息\n四'],
  ['what came without a word', ['好', ''], '好\n[图片]'],
  ['nothing of what one wrote oneself', ['me:好', '七点见'], '七点见'],
  ['nothing that was there before, once one’s own has left', ['me:好', '七点见'], '七点见', [unsent]],
  ['what comes while one’s own is on its way', ['七点见'], '七点见', [unsent], [unsent]],
  ['what comes after one’s own has failed', ['七点见'], '七点见', [failed], [failed]],
])('of messages that arrive together others are told %s', (_, texts, told, before = [], after = []) => {
  vi.mocked(announce).mockClear()
  setLocale('zh')
  const scroller = document.createElement('div')
  document.body.append(scroller)
  // These end at place 9, so everything said from place 10 on is new.
  const old = upTo(9)
  const said = texts.map((text, at) => {
    const row = document.createElement('p')
    row.dataset.seq = String(at + 10)
    row.textContent = text
    scroller.append(row)
    const message = { seq: at + 10, id: `n${at}`, sender: text.startsWith('me:') ? 'ann' : 'lin' }
    return (text === '' ? { ...message, type: 'file', body: picture } : message) as ImMessage
  })
  // followArrivals looks at these when it starts and remembers place 9, also where an unsent
  // message with place 0 comes last.
  let rows = [...old, ...before]
  const { arrived, end } = followArrivals({
    conv: 'd:1',
    isOpen: () => true,
    messaging: { signIn: { me: 'ann' } },
    position: { scrollToBottom: () => {} },
    scroller: { current: scroller },
    thread: { snapshot: () => ({ rows }) },
  } as unknown as ChatVisit)
  rows = [...old, ...said, ...after]
  arrived(rows)
  // The second call falls into the time in which the first is still being read out. It only sets a
  // timer, which `end` clears, and must not tell the same again.
  arrived(rows)
  expect(announce).toHaveBeenCalledExactlyOnceWith(told)
  end()
  scroller.remove()
})

test('in a busy group names and words are told, and together what comes while somebody is being told', () => {
  vi.useFakeTimers()
  vi.mocked(announce).mockClear()
  const scroller = document.createElement('div')
  // Only what lies in the bubble is told, with its label as the writer. The badge before it and
  // the time after it must not turn up in the expected words.
  scroller.innerHTML = ['一', '二', '三']
    .map(
      (text, at) =>
        `<p data-seq="${at + 10}"><i>真人</i><b data-bubble aria-label="林夏">${text}</b>08:36</p>`,
    )
    .join('')
  document.body.append(scroller)
  let rows = upTo(9)
  const { arrived, end } = followArrivals({
    conv: 'g:1',
    isOpen: () => true,
    messaging: { signIn: { me: 'ann' } },
    position: {},
    scroller: { current: scroller },
    thread: { snapshot: () => ({ rows }) },
  } as unknown as ChatVisit)
  // Place 9 is known already and tells nothing. Place 10 is told at once; 11 and 12 come within
  // the 4000 ms after it, and the timer of 12 replaces that of 11, so both are told in one go.
  for (const last of [9, 10, 11, 12]) {
    rows = upTo(last)
    arrived(rows)
  }
  vi.advanceTimersByTime(10_000)
  expect(vi.mocked(announce).mock.calls).toEqual([['林夏\n一'], ['林夏\n二\n林夏\n三']])
  end()
  scroller.remove()
  // The last test waits for real timeouts, which would never fire with the clock still replaced.
  vi.useRealTimers()
})

test('whoever returns from old messages isn’t told the known ones as new', () => {
  vi.mocked(announce).mockClear()
  // In the past no newest place is remembered. The first look at the present only sets it, here to
  // 90, and stays silent; 91 is the first that counts as new.
  let view = { rows: upTo(20), isInPast: true }
  const { arrived } = followArrivals({
    conv: 'd:1',
    isOpen: () => true,
    messaging: { signIn: { me: 'ann' } },
    position: {},
    scroller: { current: null },
    thread: { snapshot: () => view },
  } as unknown as ChatVisit)
  arrived(view.rows)
  view = { rows: upTo(90), isInPast: false }
  arrived(view.rows)
  expect(announce).not.toHaveBeenCalled()
  view = { rows: upTo(91), isInPast: false }
  arrived(view.rows)
  expect(announce).toHaveBeenCalledOnce()
})

// Both ways in which a thread moves are tried while it is touched: the late settling after a
// message slid in, and the trimming when many arrive.
test('nothing moves away from under a finger, neither by a new message nor by old ones that are left out', async () => {
  let rows = upTo(58)
  let scrolled = 0
  const position = new ThreadPosition(() => performance.now())
  const sizes = { scrollTop: 600, scrollHeight: 1000, clientHeight: 400 }
  position.attach({ ...sizes, scrollTo: () => scrolled++ })
  const drawn = new ThreadWindow(14)
  drawn.widen(rows)
  drawn.widen(rows)
  const visit = {
    conv: 'd:1',
    isOpen: () => true,
    messaging: { signIn: { me: 'ann' } },
    position,
    scroller: { current: null },
    window: drawn,
    thread: { snapshot: () => ({ rows }) },
  }
  const { arrived, end } = followArrivals(visit as unknown as ChatVisit)
  const arrive = (last: number) => {
    rows = upTo(last)
    arrived(rows)
  }
  // Longer than the 500 ms pause that must lie between two movements, so that message 59 may slide
  // in and leave its settling timer running.
  await new Promise((resolve) => setTimeout(resolve, 510))
  arrive(59)
  position.touchStarted()
  scrolled = 0
  arrive(70)
  // The settling is due 320 ms after 59 slid in, so it falls into this wait and has to find the
  // finger still down.
  await new Promise((resolve) => setTimeout(resolve, 400))
  expect([scrolled, drawn.startIn(rows)]).toEqual([0, 0])
  position.touchEnded()
  arrive(80)
  // Once the finger is lifted, the next arrival trims: of 80 rows the first 30 are left out and 50
  // stay.
  expect(drawn.startIn(rows)).toBe(30)
  end()
})

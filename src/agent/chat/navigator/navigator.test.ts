/*
 * Checks the navigator from its plain functions up to whole conversations. The first tests feed
 * ticks and turns with small lists, and RailDrag with a clock moved by hand, so that holds can be
 * tested to the millisecond. The later ones open a long conversation against a test computer whose
 * archive answers are made here, and look at what Outline and TurnJumps ask for and what ends up
 * in the stores. User and assistant take turns in the made-up messages, so half of any even number
 * of them are turns.
 */
import { describe, expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { said, TestPhone } from '../testComputer.ts'
import { earlierGaps } from '../transcript/paging.ts'
import { hasEarlierTurns, Outline, type OutlineParts, outlineTurns } from './Outline.ts'
import { RailDrag } from './RailDrag.ts'
import { TurnJumps } from './TurnJumps.ts'
import { navigatorTickAt, thinNavigatorTicks, tickIndexAtOrBefore } from './ticks.ts'
import { archiveTurnValue, navigableUserTurns, shouldShowNavigator, turnLine } from './turns.ts'

describe('ticks', () => {
  // The even numbers from 0 to 998, so that a tick's value can't be mistaken for its index.
  const many = Array.from({ length: 500 }, (_, i) => i * 2)

  test('all turns have one while there is room, then the first, the last and some between', () => {
    expect(thinNavigatorTicks([1, 5, 9], 300)).toEqual([1, 5, 9])
    // 300 pixels leave room for 50 ticks, 6 pixels each. With no height at all the last turn alone
    // remains.
    const ticks = thinNavigatorTicks(many, 300)
    expect([ticks.length, ticks[0], ticks.at(-1)]).toEqual([50, 0, 998])
    expect(ticks.every((tick, at) => at === 0 || tick > ticks[at - 1]!)).toBe(true)
    expect(thinNavigatorTicks(many, 0)).toEqual([998])
    expect(thinNavigatorTicks([], 300)).toEqual([])
  })

  // The end of the rail belongs to the last tick and anything before its start to the first; -1
  // comes only from a rail without ticks.
  test.each([
    [0, 4, 0],
    [0.5, 4, 2],
    [1, 4, 3],
    [-0.2, 4, 0],
    [0.5, 0, -1],
  ])('at %d of the rail with %i ticks lies number %i', (fraction, count, tick) =>
    expect(navigatorTickAt(fraction, count)).toBe(tick),
  )

  // A place before the first tick still belongs to that one, and a place behind the last to the
  // last. Only a place that isn't known gives -1.
  test.each([
    [7, 1],
    [4, 0],
    [99, 2],
    [undefined, -1],
    [Number.NaN, -1],
  ])('the place %s belongs to tick %i', (value, tick) =>
    expect(tickIndexAtOrBefore([5, 7, 9], value)).toBe(tick),
  )
})

// The assistant's message, the hidden one, the finished background task and the carried one are
// left out, but still count for the places: the turns are 0, 3 and 6. The quotation before the
// line of dashes is dropped. Of the 42 characters at the end the first 22 and the last 10 stay.
test('only what the user said is a turn, told in a few words', () => {
  const hidden: SessionMessage = { ...said('c', ''), content: [{ type: 'text', text: 'x', hidden: true }] }
  const image: SessionMessage = {
    ...said('d', ''),
    content: [{ type: 'image', mediaType: 'image/png', dataBase64: '' }],
  }
  const messages = [
    said('a', '[引用] 你:早\n---\n你好\n世界'),
    said('b', 'hello', 'assistant'),
    hidden,
    image,
    said('e', '[后台任务完成] 整理文档'),
    { ...said('f', 'old'), carried: true },
    said('g', `${'长'.repeat(40)}尾巴`),
  ]
  expect(navigableUserTurns(messages)).toEqual([
    { i: 0, preview: '你好 世界' },
    { i: 3, preview: '' },
    { i: 6, preview: `${'长'.repeat(22)} … ${'长'.repeat(8)}尾巴` },
  ])
})

// The preview stays as the user wrote it; `about` and the words for an empty preview are
// translated only when the line is drawn.
test('a turn is told in the language in which it is drawn', () => {
  const english = (text: string) => ({ 通话结果: 'Call result', '（图片/附件）': '(image)' })[text] ?? text
  expect(turnLine({ i: 0, preview: '138 0013 8000', about: '通话结果' }, english)).toBe(
    'Call result · 138 0013 8000',
  )
  expect(turnLine({ i: 0, preview: '' }, english)).toBe('(image)')
})

// Four turns are enough by themselves. With earlier ones elsewhere a single turn will do, but none
// at all never does.
test('a short conversation has no navigator, unless more of it is elsewhere', () => {
  const turns = [1, 2, 3].map((i) => ({ i, preview: '' }))
  expect(shouldShowNavigator(turns, false)).toBe(false)
  expect(shouldShowNavigator([...turns, { i: 4, preview: '' }], false)).toBe(true)
  expect(shouldShowNavigator(turns.slice(0, 1), true)).toBe(true)
  expect(shouldShowNavigator([], true)).toBe(false)
})

describe('a finger on the rail', () => {
  // The list always ends with 9, so a lower start means that earlier turns came in: `turns(6)` is
  // 6 to 9, `turns(3)` is 3 to 9.
  const turns = (from: number) => Array.from({ length: 10 - from }, (_, i) => i + from)
  function rail(hasEarlier = true) {
    const clock = new ManualClock()
    const loadEarlier = vi.fn()
    const drag = new RailDrag({ clock, haptic: () => {}, loadEarlier })
    // The turns must be known before `start`, which holds them as they are at that moment.
    drag.update({ turns: turns(6), hasEarlier, loading: false })
    drag.start()
    return { clock, drag, loadEarlier }
  }

  test('chooses the tick under it; nothing when the system takes the touch away', () => {
    const { drag } = rail()
    drag.move(2)
    expect(drag.end()).toBe(2)
    drag.start()
    drag.move(1)
    drag.cancel()
    // The second drag had chosen tick 1, but `cancel` has put it back to -1.
    expect(drag.end()).toBe(-1)
  })

  test('loads page after page while it rests at the top', async () => {
    const { clock, drag, loadEarlier } = rail()
    drag.move(0)
    // The first load comes after 360 ms of rest, not one earlier.
    await clock.advance(359)
    expect(loadEarlier).not.toHaveBeenCalled()
    await clock.advance(1)
    expect(loadEarlier).toHaveBeenCalledOnce()
    drag.update({ turns: turns(6), hasEarlier: true, loading: true })
    expect(drag.snapshot().edge).toBe('loading')
    // Turns 3, 4 and 5 are new. At the top the held list gives way to the longer one and the
    // finger stays on tick 0, now the earliest turn, while the next hold of 680 ms begins.
    drag.update({ turns: turns(3), hasEarlier: true, loading: false })
    expect(drag.snapshot()).toEqual({ tick: 0, edge: 'arming', added: 3, held: turns(3) })
    await clock.advance(680)
    expect(loadEarlier).toHaveBeenCalledTimes(2)
    // With nothing earlier left no further hold begins. The count of added turns goes 1200 ms
    // after the last arrival.
    drag.update({ turns: turns(0), hasEarlier: false, loading: false })
    expect(drag.snapshot().edge).toBe('done')
    await clock.advance(1200)
    expect(drag.snapshot().added).toBe(0)
  })

  test('stays on what it was laid on, though earlier turns come in', () => {
    const { drag } = rail()
    drag.move(2)
    drag.update({ turns: turns(0), hasEarlier: true, loading: false })
    const { held, tick } = drag.snapshot()
    // Away from the top the held list stays 6 to 9, so tick 2 is still turn 8; in the new list it
    // would be turn 2.
    expect(held?.[tick]).toBe(8)
    drag.cancel()
    expect(drag.snapshot().held).toBeUndefined()
  })

  test('that only passes the top loads nothing', async () => {
    const { clock, drag, loadEarlier } = rail()
    // 300 ms are less than the first hold, and leaving the top ends its timer, so the second that
    // follows brings no load.
    drag.move(0, true)
    await clock.advance(300)
    drag.move(1)
    await clock.advance(1000)
    expect(loadEarlier).not.toHaveBeenCalled()
    expect(drag.snapshot().edge).toBe('idle')
  })
})

/**
 * Even places are the user's, odd ones the assistant's; the prefix keeps archived ids apart from
 * those of messages.
 */
const turnsOf = (count: number, prefix = 'm') =>
  Array.from({ length: count }, (_, i) =>
    said(`${prefix}${i}`, `${prefix} ${i}`, i % 2 ? 'assistant' : 'user'),
  )

/** A conversation of 900 messages, with so many more in its archive. */
async function longConversation({ archived = 0, canOutline = true } = {}) {
  const phone = new TestPhone()
  const { computer } = phone
  computer.write(...turnsOf(900))
  const old = turnsOf(archived, 'old')
  const listed = (messages: SessionMessage[]) =>
    messages.flatMap(({ role, id }, i) => (role === 'user' ? [{ i, preview: id }] : []))
  // Answers in two ways, as Outline and TurnJumps ask: with `outline` a page of turns that ends
  // before `before`, otherwise the entries from `offset` on.
  computer.answers['sessions.archive'] = ({ outline, before = archived, offset, limit }) => {
    const total = archived
    if (outline) {
      // An answer without `turns` is how Outline learns that the archive can't be listed; it then
      // reads the entries themselves.
      if (!canOutline) return { items: [], total }
      // The last turns before `before` make the page, and the first of them is where the next page
      // ends.
      const turns = listed(old.slice(0, Number(before))).slice(-Number(limit))
      return { turns, total, nextBefore: turns[0]?.i ?? 0, hasMore: (turns[0]?.i ?? 0) > 0 }
    }
    const from = Number(offset)
    const items = old
      .slice(from, from + Number(limit))
      .map((message, i) => ({ ...message, ts: 1, index: from + i }))
    return { items, total }
  }
  const chat = await phone.open()
  const outline = new Outline(chat)
  // Reads the three stores anew at each call, as the component does at each render.
  const seen = () => {
    const parts = [outline.snapshot(), chat.transcript.snapshot(), chat.archive.snapshot()] as const
    return { turns: outlineTurns(...parts), hasEarlier: hasEarlierTurns(...parts) }
  }
  return { phone, computer, chat, outline, jumps: new TurnJumps(chat), seen }
}

test('a turn far up is brought in large pages and shown with some messages before it', async () => {
  const { computer, chat, jumps } = await longConversation()
  // Opening the conversation has asked already; only what the jump asks for is counted.
  const before = computer.asked('sessions.get').length
  const bringing = jumps.bring(30)
  await computer.clock.advance(1000)
  expect(await bringing).toBe(30)
  expect(
    computer
      .asked('sessions.get')
      .slice(before)
      .map(({ limit }) => limit),
  ).toEqual([400, 398])
  const { messages, msgOffset, shownCount } = chat.transcript.snapshot()
  expect(messages[30 - msgOffset]?.id).toBe('m30')
  // What isn't shown ends three messages before the turn, so that it doesn't stand at the very top
  // of the list.
  expect(messages.length - shownCount).toBe(30 - msgOffset - 3)
  chat.close()
})

test('whoever jumps again doesn’t land at the first place', async () => {
  const { computer, jumps, chat } = await longConversation()
  const first = jumps.bring(20)
  // This turn is loaded already. It begins while the first is still being fetched, and so takes
  // its place as the jump that is wanted.
  const second = jumps.bring(chat.transcript.snapshot().msgOffset + 2)
  await computer.clock.advance(1000)
  expect(await first).toBeUndefined()
  expect(await second).toBeDefined()
  chat.close()
})

test('the outline is asked for again when the loaded messages begin behind its end', async () => {
  // The list covers places 20 to 29, so its end is 30. Loaded messages that begin at 30 still join
  // it without a gap; from 31 on a turn could be missing between them.
  let loaded = { msgOffset: 20, messages: turnsOf(10) }
  const command = vi.fn(async () => ({ turns: [] }))
  // In this world the archive is never looked at, so the few parts given here are enough.
  const outline = new Outline({
    binding: { id: 's', world: 'workspace', worldParams: {}, hostCommand: command },
    transcript: { currentWindowRecord: undefined, snapshot: () => loaded },
  } as unknown as OutlineParts)
  await outline.open()
  loaded = { ...loaded, msgOffset: 30 }
  await outline.open()
  expect(command).toHaveBeenCalledOnce()
  loaded = { ...loaded, msgOffset: 31 }
  await outline.open()
  expect(command).toHaveBeenCalledTimes(2)
})

test('whoever moves on while a turn is fetched isn’t taken there', async () => {
  const { computer, jumps, chat } = await longConversation()
  const jump = jumps.bring(20)
  // The fetch goes on after this; only its result is no longer given.
  jumps.cancel()
  await computer.clock.advance(1000)
  expect(await jump).toBeUndefined()
  chat.close()
})

test('an archived turn comes with its neighbours, and the list says what it leaves out', async () => {
  const { chat, jumps } = await longConversation({ archived: 300 })
  expect(await jumps.bring(archiveTurnValue(100))).toBe(archiveTurnValue(100))
  const { items } = chat.archive.snapshot()
  // Two entries before number 100 make 98 the first, and 28 are the most that one jump asks for.
  expect([items[0]?.index, items.length]).toEqual([98, 28])
  const gaps = () => earlierGaps(chat.transcript.snapshot(), chat.archive.snapshot())
  // One gap lies before entry 98, the other between the loaded entries and the messages after
  // them. Loading at the first brings 40 entries, so that 58 are left before entry 58.
  expect(gaps().map(({ before }) => before)).toEqual([98, undefined])
  await chat.pager.loadArchived(98)
  expect(gaps()[0]).toEqual({ before: 58, count: 58 })
  chat.close()
})

test.each([true, false])(
  'turns of the archive are found page by page (listed by the computer: %s)',
  async (canOutline) => {
    const { chat, outline, seen } = await longConversation({ archived: 300, canOutline })
    await outline.open()
    // Archived turns have negative values and messages count from 0, so the sign tells them apart.
    const count = () => seen().turns.filter(({ i }) => i < 0).length
    const first = count()
    // A listed page brings up to 60 turns. Without a list, reading stops once 16 are found, and
    // the first 100 entries hold 50 already.
    expect(first).toBeGreaterThanOrEqual(16)
    expect(first).toBeLessThan(150)
    // The limit of ten rounds lets the test fail rather than run forever if no more turns come.
    for (let page = 0; page < 10 && count() < 150; page++) await outline.loadMoreOutline()
    expect(count()).toBe(150)
    // Strictly rising values show that pages are joined in order and that no turn is there twice,
    // also where archive and messages meet.
    expect(seen().turns.every(({ i }, at, all) => at === 0 || i > all[at - 1]!.i)).toBe(true)
    chat.close()
  },
)

/*
 * Drives WrittenOps by hand through add, begin, end and sendLostAgain, with rules and a clock that
 * each test makes up.
 */
import { expect, test } from 'vitest'
import { type SeenSigns, WrittenOps } from './WrittenOps.ts'

test('words that are written over each time they arrive aren’t sent for ever', () => {
  const rules = {
    apply: (item: string) => item,
    merge: () => undefined,
    remaining: (op: string) => op,
    lost: (op: string) => op,
  }
  const written = new WrittenOps(
    rules,
    () => {},
    () => 0,
  )
  written.add('mine')
  let sendings = 0
  // Each round raises the row's losses by one. The seventh finds 6, more than mostLosses, and lets
  // the row go; the 100 only stops a loop that would never end.
  while (written.isWaiting() && sendings < 100) {
    sendings++
    written.begin()
    written.end('taken')
    written.sendLostAgain('theirs', written.taken(), 0)
  }
  expect(sendings).toBeGreaterThan(1)
  expect(sendings).toBeLessThan(10)
})

test('words that were written over unseen have to be seen anew once they are back', () => {
  const hadTime: boolean[] = []
  let now = 0
  const rules = {
    apply: (item: string) => item,
    merge: (_: string, newer: string) => newer,
    remaining: (op: string) => op,
    lost: (op: string, item: string, _: readonly string[], signs: SeenSigns) => {
      hadTime.push(signs.hadTime)
      return item === 'theirs' ? op : undefined
    },
  }
  const written = new WrittenOps(
    rules,
    () => {},
    () => now,
  )
  written.add('mine')
  written.begin()
  written.end('taken')
  written.sendLostAgain('mine', written.taken(), now)
  // What is on its way brings them back.
  written.add('mine, and more')
  written.begin()
  // The loop sets the clock itself. At 2000 'mine' has been there for 2000 ms, longer than
  // noticingMs, but the newer change under way clears arrivedAt, so at 2100 the time counts from 0
  // again.
  for (now of [2000, 2100]) written.sendLostAgain('theirs', [], now)
  expect(hadTime).toEqual([false, true, false])
})

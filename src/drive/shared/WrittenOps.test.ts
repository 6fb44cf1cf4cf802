import { expect, test } from 'vitest'
import { WrittenOps } from './WrittenOps.ts'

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
  while (written.isWaiting() && sendings < 100) {
    sendings++
    written.begin()
    written.end('taken')
    written.sendLostAgain('theirs', written.taken(), 0)
  }
  expect(sendings).toBeGreaterThan(1)
  expect(sendings).toBeLessThan(10)
})

/*
 * Checks that a download runs once per key and that an ended one can't touch its successor.
 * `begin` starts a download whose reply the test holds back, and gives the test its progress
 * callback and a look at its abort signal.
 */
import { expect, test } from 'vitest'
import { endGeneration } from '#relay/http/signIn.ts'
import { heldReply } from '#relay/testRelay.ts'
import { Downloads } from './Downloads.ts'

const file = { key: 'a', name: 'a.zip' }

function begin(downloads: Downloads) {
  const { give, reply } = heldReply<string>()
  // `bring` calls the work before its first await, so both variables are filled by the time
  // `begin` returns.
  let report = (_: number) => {}
  let wanted: AbortSignal | undefined
  const brought = downloads.bring(file, (progress, signal) => {
    report = progress
    wanted = signal
    return reply
  })
  return { brought, give, report: (percent: number) => report(percent), isWanted: () => !wanted?.aborted }
}

test('a file comes once, however often it is asked for, and everybody sees how far it is', async () => {
  const downloads = new Downloads()
  const { brought, give, report } = begin(downloads)
  expect(await downloads.bring(file, async () => 'again')).toBeUndefined()
  report(40)
  expect(downloads.snapshot().running).toMatchObject([{ name: 'a.zip', percent: 40 }])
  give('whole')
  expect(await brought).toBe('whole')
  expect(downloads.snapshot().running).toEqual([])
})

test.each([
  ['is given up', (downloads: Downloads) => downloads.find('a')?.end()],
  ['belongs to somebody who signs out', endGeneration],
])('a file that %s ends, and what is left of it disturbs no later one', async (_, end) => {
  const downloads = new Downloads()
  const first = begin(downloads)
  end(downloads)
  expect([first.isWanted(), downloads.snapshot().running]).toEqual([false, []])
  const second = begin(downloads)
  first.report(90)
  first.give('late')
  expect(await first.brought).toBeUndefined()
  // Both downloads have the key "a". The first one's 90 percent and its own clean-up must stop at
  // its aborted signal, or they would change or remove the second one's row.
  expect(downloads.snapshot().running).toMatchObject([{ percent: 0 }])
  second.give('whole')
  expect(await second.brought).toBe('whole')
})

/*
 * Pins down how overlapping requests for a load are folded together, and how a limit on parallel
 * tasks hands on its places. Loads and tasks here end by hand, through collected resolvers or an
 * abort signal, so each test decides what overlaps. Between steps a zero timeout lets the pending
 * promise callbacks run first.
 */
import { expect, test } from 'vitest'
import { atMost } from '../atMost.ts'
import { Reload } from './Reload.ts'

/** Tasks that end when the test says so. */
function held() {
  const ends: (() => void)[] = []
  return { ends, begin: () => new Promise<void>((resolve) => ends.push(resolve)) }
}

const settled = () => new Promise((resolve) => setTimeout(resolve))

test('whoever asks during a load waits for the one after it', async () => {
  const { begin, ends } = held()
  const outdated: boolean[] = []
  const reload = new Reload(async ({ isOutdated }) => {
    await begin()
    outdated.push(isOutdated())
  })
  // The first call starts a run; the other two only mark that one more is wanted. All three share
  // one promise, hence two loads, not three.
  const all = [reload.refresh(), reload.refresh(), reload.refresh()]
  ends[0]!()
  await settled()
  expect(ends).toHaveLength(2)
  ends[1]!()
  await Promise.all(all)
  expect(outdated).toEqual([true, false])
})

test('a load can be given up, with or without another one', async () => {
  const aborted: boolean[] = []
  const reload = new Reload(async ({ signal }) => {
    await new Promise((resolve) => signal.addEventListener('abort', resolve))
    aborted.push(signal.aborted)
  })
  void reload.refresh()
  // This aborts the first run's signal and asks again while that run is still open, so the second
  // begins once the first has returned.
  void reload.restart()
  await settled()
  expect(aborted).toEqual([true])
  reload.stop()
  await settled()
  expect(aborted).toEqual([true, true])
})

test('so many tasks run at a time, and a failed one makes room too', async () => {
  const { begin, ends } = held()
  const run = atMost(2)
  const failing = run(async () => {
    await begin()
    throw new Error('no')
  })
  const others = [run(begin), run(begin), run(begin)]
  await settled()
  expect(ends).toHaveLength(2)
  ends[0]!()
  await expect(failing).rejects.toThrow('no')
  await settled()
  expect(ends).toHaveLength(3)
  // Resolving an ended task again does nothing. This round frees both places, the fourth task then
  // starts, and the next round ends it.
  for (const end of ends) end()
  await settled()
  for (const end of ends) end()
  await Promise.all(others)
})

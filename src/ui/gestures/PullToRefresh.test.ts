/*
 * Takes PullToRefresh through start, move and end with a fake refresh, and checks the drawn
 * distance and how often the list is read.
 */
import { expect, test, vi } from 'vitest'
import { PullToRefresh } from './PullToRefresh.ts'

const settled = () => new Promise((resolve) => setTimeout(resolve))

// The list is drawn down half as far as the finger moves, up to 96; 63.5 is too little to refresh
// and 64 is enough.
test.each([
  ['too short', 127, 63.5, 0],
  ['just long enough', 128, 64, 1],
  ['very long', 500, 96, 1],
])('a pull that is %s', async (_, moved, drawn, refreshes) => {
  const pull = new PullToRefresh()
  const refresh = vi.fn(async () => {})
  pull.start(100, true)
  pull.move(100 + moved, true)
  expect(pull.snapshot().distance).toBe(drawn)
  await pull.end(refresh)
  expect(refresh).toHaveBeenCalledTimes(refreshes)
  expect(pull.snapshot()).toMatchObject({ distance: 0, refreshing: false })
})

test('a list that isn’t at its start scrolls, and one that is being read isn’t pulled again', async () => {
  const pull = new PullToRefresh()
  // This never settles, which keeps the list refreshing, so the first end can't be awaited.
  const refresh = vi.fn(() => new Promise<void>(() => {}))
  pull.start(100, false)
  pull.move(300, true)
  expect(pull.snapshot().distance).toBe(0)
  pull.start(100, true)
  pull.move(300, true)
  void pull.end(refresh)
  await settled()
  expect(pull.snapshot()).toEqual({ distance: 52, isHeld: false, refreshing: true })
  // Ignored while refreshing, so the end below has no pull to finish and returns at once.
  pull.start(100, true)
  pull.move(300, true)
  await pull.end(refresh)
  expect(refresh).toHaveBeenCalledOnce()
})

test('a failed read gives the list back', async () => {
  const pull = new PullToRefresh()
  pull.start(0, true)
  pull.move(200, true)
  await pull.end(() => Promise.reject(new Error('offline')))
  expect(pull.snapshot()).toMatchObject({ distance: 0, refreshing: false })
})

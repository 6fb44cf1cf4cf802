/*
 * Checks which answers the gate lets through when they come out of order.
 */
import { expect, test } from 'vitest'
import { createResultOrderGate } from './resultOrderGate.ts'

test('a result is dropped once a later request has brought one', () => {
  const gate = createResultOrderGate()
  const [first, second, third] = [gate.begin(), gate.begin(), gate.begin()]
  // The second sets the newest to 2, so the first, being 1, is dropped and the third passes.
  expect([second(), first(), third()]).toEqual([true, false, true])
})

test('invalidating drops whatever is under way', () => {
  const gate = createResultOrderGate()
  const [first, second] = [gate.begin(), gate.begin()]
  gate.invalidate()
  expect([first(), second(), gate.begin()()]).toEqual([false, false, true])
})

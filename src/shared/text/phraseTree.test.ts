/*
 * Pins down that phrases sharing a beginning come shortest first, that one the text cuts short is
 * left out, and that a place without a match gives nothing.
 */
import { expect, test } from 'vitest'
import { PhraseTree } from './phraseTree.ts'

test('finds the phrases that begin at a place', () => {
  const tree = new PhraseTree(['ab', 'abcd', 'b', '好'])
  expect([...tree.startingAt('xabcd', 1)]).toEqual(['ab', 'abcd'])
  expect([...tree.startingAt('xabc', 1)]).toEqual(['ab'])
  expect([...tree.startingAt('xabcd', 0)]).toEqual([])
  expect([...tree.startingAt('好', 0)]).toEqual(['好'])
})

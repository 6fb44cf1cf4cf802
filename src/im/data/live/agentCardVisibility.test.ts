/*
 * Checks that the choice to show or hide agent cards is kept in the store, so that a new object
 * over the same store finds it, and that former choices are taken over once.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { AgentCardVisibility } from './AgentCardVisibility.ts'

test('groups hide the cards until somebody asks for them', () => {
  const store = memoryKeyValue()
  const cards = new AgentCardVisibility(store)
  expect([cards.isAgentCardsHidden('g:1'), cards.isAgentCardsHidden('d:1')]).toEqual([true, false])
  cards.toggle('g:1')
  cards.toggle('d:1')
  const next = new AgentCardVisibility(store)
  expect([next.isAgentCardsHidden('g:1'), next.isAgentCardsHidden('d:1')]).toEqual([false, true])
  next.toggle('g:1')
  expect(next.isAgentCardsHidden('g:1')).toBe(true)
})

// With `g:1` formerly hidden, `g:2` stays visible, but `g:later` isn't in the migrated list and
// begins hidden.
test.each([
  ['what an earlier version showed stays visible', '["g:1"]', [true, false, true]],
  ['without one all groups hide them', undefined, [true, true, true]],
])('%s', (_, former, hidden) => {
  const store = memoryKeyValue({ ...(former && { 'tovra.im.hideAgentCards': former }) })
  const cards = new AgentCardVisibility(store)
  // No groups yet: this mustn't use up the one migration.
  cards.migrate([])
  cards.migrate(['g:1', 'g:2', 'd:1'])
  expect(['g:1', 'g:2', 'g:later'].map((conv) => cards.isAgentCardsHidden(conv))).toEqual(hidden)
  new AgentCardVisibility(store).migrate(['g:later'])
  expect(new AgentCardVisibility(store).isAgentCardsHidden('g:later')).toBe(true)
})

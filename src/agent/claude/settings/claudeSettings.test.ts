/*
 * Checks ClaudeSettings against a store in memory, building new instances to see what was really
 * saved.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ClaudeSettings } from './ClaudeSettings.ts'

test('what is chosen for a computer is there for its next session, and only there', () => {
  // "extreme" is no known effort, so it is read as none. toEqual ignores properties that are
  // undefined, which is why only ultracode has to be listed.
  const store = memoryKeyValue({ 'tovra.claude.effort.mac': 'extreme' })
  const settings = new ClaudeSettings('mac', store)
  expect(settings.snapshot()).toEqual({ ultracode: false })

  settings.chooseModel('claude-opus-4')
  settings.chooseUltracode()
  expect(store.get('tovra.claude.effort.mac')).toBe('xhigh')
  expect(store.get('tovra.claude.ultracode.mac')).toBe('true')
  const next = new ClaudeSettings('mac', store)
  expect(next.snapshot()).toEqual({ model: 'claude-opus-4', effort: 'xhigh', ultracode: true })
  expect(new ClaudeSettings('other', store).snapshot()).toEqual({ ultracode: false })

  // Choosing a plain effort has to switch Ultracode off as well.
  next.chooseEffort('high')
  next.chooseModel()
  expect(store.get('tovra.claude.ultracode.mac')).toBe('false')
  expect(store.get('tovra.claude.model.mac')).toBeUndefined()
  expect(next.snapshot()).toEqual({ effort: 'high', ultracode: false })
})

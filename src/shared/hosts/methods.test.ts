/*
 * Guards the method sets against accidental changes and tests how commands of a call and viewable
 * sessions are told apart.
 */
import { expect, test } from 'vitest'
import {
  anyWorldMethods,
  codeWorldMethods,
  isBrowserViewerTarget,
  isCallCommand,
  workspaceWorldMethods,
} from './methods.ts'

test('no method is named twice or left out', () => {
  // A new name in a shared list such as withOrWithoutCodeWorld raises two of these sizes, as the
  // list goes into two sets.
  expect([anyWorldMethods.size, workspaceWorldMethods.size, codeWorldMethods.size]).toEqual([65, 87, 131])
  // The cloud check asks the workspace set first, so a method in both would be refused without a
  // world.
  expect([...anyWorldMethods].filter((method) => workspaceWorldMethods.has(method))).toEqual([])
})

// A flag must be exactly true: callMode 1 doesn't make a run part of a call.
test.each([
  [{ method: 'call.lease' }, true],
  [{ method: 'agent.withdrawDelivery', params: {} }, true],
  [{ method: 'agent.run' }, false],
  [{ method: 'agent.run', params: { callMode: 1 } }, false],
  [{ method: 'agent.run', params: { callMode: true } }, true],
  [{ method: 'agent.run', params: { callDelivery: true } }, true],
  [{ method: 'agent.deliver', params: { callMode: true } }, false],
  [{ method: 'agent.deliveryStatus', params: { id: 'call:1' } }, true],
  [{ method: 'agent.deliveryStatus', params: { id: 'd-1' } }, false],
])('%j belongs to a call: %s', (command, expected) => expect(isCallCommand(command)).toBe(expected))

// The long ids have 161 characters, one more than the pattern takes.
test.each([
  [{ world: 'workspace', sessionId: 'cron:nightly' }, true],
  [{ world: 'code', sessionId: 'cron:nightly' }, false],
  [{ world: 'workspace', sessionId: `channel:${'a'.repeat(161)}` }, false],
  [{ world: 'code', sessionId: 's-1' }, true],
  [{ world: 'code', sessionId: 'wsphone-1' }, false],
  [{ world: 'code', sessionId: 'a'.repeat(161) }, false],
  [{ sessionId: 's-1' }, false],
  [{ world: 'code' }, false],
  [null, false],
])('%j has a browser to view: %s', (params, expected) => expect(isBrowserViewerTarget(params)).toBe(expected))

/*
 * Checks the session id rules side by side, then the conditions for calls that build on a session
 * and its computer. One table runs each id through all the predicates, because they differ on
 * purpose in trimming and length and an id can satisfy several at once.
 */
import { expect, test } from 'vitest'
import { canUseAssistantCalls, canUseCodeCalls } from './callAccess.ts'
import { isPhoneSessionId, isPlainWorkspaceSessionId, isSessionIdForWorld } from './sessionIds.ts'

// The phone and plain checks trim the id, but the world check takes it as it is. So '  wsphone-1'
// is a phone session and still passes for the workspace world, and 's-1\n' is plain yet no code
// id. The code pattern ends at 160 characters, the plain check at 256.
test.each([
  // id, phone, plain, code world, workspace world
  ['workspace-main', false, true, false, true],
  ['s-1', false, true, true, true],
  ['wsphone-1', true, false, false, false],
  ['  wsphone-1', true, false, false, true],
  ['wsar-1', false, false, true, true],
  ['wscmp-1', false, false, true, true],
  ['_s', false, true, false, true],
  ['cron:nightly', false, true, false, true],
  ['a'.repeat(160), false, true, true, true],
  ['a'.repeat(161), false, true, false, true],
  ['a'.repeat(256), false, true, false, true],
  ['a'.repeat(257), false, false, false, true],
  ['s-1\n', false, true, false, true],
  [' ', false, false, false, true],
  ['', false, false, false, false],
  [undefined, false, false, false, false],
])('%j', (id, phone, plain, code, workspace) => {
  expect(isPhoneSessionId(id)).toBe(phone)
  expect(isPlainWorkspaceSessionId(id)).toBe(plain)
  expect(isSessionIdForWorld('code', id)).toBe(code)
  expect(isSessionIdForWorld('workspace', id)).toBe(workspace)
  // Without a world no id fits, however well formed.
  expect(isSessionIdForWorld(undefined, id)).toBe(false)
})

test('calls need what the computer offers, and in the cloud its consent to calls at all', () => {
  // Each expectation below changes one condition of this working case. On a cloud host
  // `hostCodeCalls` isn't enough; `hostCloudCalls` must be there too.
  const code = { sessionId: 's-1', hostCodeCalls: true }
  expect(canUseCodeCalls(code)).toBe(true)
  expect(canUseCodeCalls({ ...code, sessionId: '' })).toBe(false)
  expect(canUseCodeCalls({ ...code, workspace: true })).toBe(false)
  expect(canUseCodeCalls({ ...code, hostCodeCalls: false })).toBe(false)
  expect(canUseCodeCalls({ ...code, cloudHost: true })).toBe(false)
  expect(canUseCodeCalls({ ...code, cloudHost: true, hostCloudCalls: true })).toBe(true)

  // `as const` keeps `world` a literal instead of a plain string.
  const assistant = { sessionId: 'workspace-main', world: 'workspace', hostAssistantCalls: true } as const
  expect(canUseAssistantCalls(assistant)).toBe(true)
  expect(canUseAssistantCalls({ ...assistant, world: 'code' })).toBe(false)
  expect(canUseAssistantCalls({ ...assistant, sessionId: 'wsphone-1' })).toBe(false)
  expect(canUseAssistantCalls({ ...assistant, cloudHost: true })).toBe(false)
})

/*
 * Checks which of a controller's identities hostScopeKey builds its key from, when it gives no
 * key, and what the loose parser of cloud identities accepts.
 */
import { expect, test } from 'vitest'
import { type CloudIdentity, parseCloudIdentityLoose } from './cloudIdentity.ts'
import { hostScopeKey } from './hostScope.ts'

/**
 * The third group doesn't start with 1 to 5, so the strict parser would refuse this UUID. The
 * capital A makes a lower-cased host id differ from it.
 */
const workspaceId = '00000000-0000-0000-0000-00000000000A'
const host = `cloud-${workspaceId}`
const identity = (generation: number): CloudIdentity => ({
  kind: 'cloud-nimbra',
  workspaceId,
  hostDeviceId: host,
  generation,
})
const plain = { moduleIdentity: () => undefined, cloudAssistTargets: [] }
/**
 * encodeURIComponent leaves hex digits and hyphens alone, so the raw id can stand in the expected
 * key.
 */
const scope = (generation: number) => `${host}:${workspaceId}:${generation}`

// The generation in the expected key tells which source won: 3 is the bound cloud, 4 the module
// and 2 the list of targets.
test.each([
  ['a computer', plain, 'pc-1', 'code', 'pc-1'],
  ['no computer', plain, undefined, 'code', undefined],
  ['a bound controller', { ...plain, boundCloud: identity(3) }, host, 'workspace', scope(3)],
  [
    'a controller bound elsewhere',
    { ...plain, boundCloud: { ...identity(3), hostDeviceId: 'cloud-x' }, cloudAssistTargets: [identity(2)] },
    host,
    'workspace',
    scope(2),
  ],
  [
    'a code module',
    { moduleIdentity: () => identity(4), cloudAssistTargets: [identity(2)] },
    host,
    'code',
    scope(4),
  ],
  [
    'the assistant',
    { moduleIdentity: () => identity(4), cloudAssistTargets: [identity(2)] },
    host,
    'workspace',
    scope(2),
  ],
  ['an unknown assistant', plain, host, 'workspace', undefined],
  ['generation 0', { ...plain, boundCloud: identity(0) }, host, 'code', undefined],
])('the scope of %s', (_, controller, id, world, key) =>
  expect(hostScopeKey(controller, id, world)).toBe(key),
)

test('a UUID of any version names a cloud assistant in the loose form', () => {
  expect(parseCloudIdentityLoose({ ...identity(1), extra: 1 })).toEqual(identity(1))
  expect(parseCloudIdentityLoose({ ...identity(1), hostDeviceId: host.toLowerCase() })).toBeUndefined()
  expect(parseCloudIdentityLoose({ ...identity(1), generation: 0 })).toBeUndefined()
})

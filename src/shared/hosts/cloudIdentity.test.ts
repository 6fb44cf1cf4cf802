/*
 * Checks the strict reading of a cloud identity: a valid one comes back without extra fields and
 * with its letters unchanged, anything else tested here gives undefined.
 */
import { describe, expect, test } from 'vitest'
import { parseCloudIdentity } from './cloudIdentity.ts'

const uuid = '3f2b8c1e-9d4a-4c7b-8e21-5a6f0b9c7d13'
const identity = { kind: 'cloud-nimbra', workspaceId: uuid, hostDeviceId: `cloud-${uuid}`, generation: 1 }

describe('a cloud identity', () => {
  test('is read as a clean copy, whatever the case of its letters', () => {
    expect(parseCloudIdentity({ ...identity, region: 'later' })).toEqual(identity)
    const upper = uuid.toUpperCase()
    const shouted = { ...identity, workspaceId: upper, hostDeviceId: `cloud-${upper}` }
    expect(parseCloudIdentity(shouted)).toEqual(shouted)
  })

  // The host id must repeat the workspace id letter for letter, so changing the case of one alone
  // is refused. In the 'w' row both agree, and the UUID test refuses it.
  test.each([
    { ...identity, kind: 'cloud' },
    { ...identity, generation: 0 },
    { ...identity, generation: 1.5 },
    { ...identity, generation: '1' },
    { ...identity, hostDeviceId: `cloud-${uuid.toUpperCase()}` },
    { ...identity, workspaceId: 'w', hostDeviceId: 'cloud-w' },
    [identity],
    null,
  ])('is refused: %j', (value) => expect(parseCloudIdentity(value)).toBeUndefined())
})

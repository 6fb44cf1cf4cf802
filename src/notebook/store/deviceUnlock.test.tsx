/*
 * Runs the passkey unlock in a real browser against a virtual authenticator driven over the
 * DevTools protocol. Each test plugs one in, with or without the PRF extension, after the hook
 * before it has enabled WebAuthn. The hook after it removes that authenticator by the id kept in
 * the shared variable.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { cdp } from 'vitest/browser'
import { memoryKeyValue } from '#platform/keyValue.ts'
import {
  canUnlockWithDevice,
  createDeviceUnlock,
  deviceUnlockKey,
  deviceUnlockKeys,
  forgetDeviceUnlocks,
  openDeviceUnlock,
  storedDeviceUnlock,
} from './deviceUnlock.ts'

const tools = cdp() as unknown as {
  send(method: string, params?: object): Promise<{ authenticatorId: string }>
}
let authenticator = { authenticatorId: '' }

const plugIn = async (hasPrf: boolean) => {
  // Presence and verification are simulated, so the prompts of `create` and `get` resolve without
  // anybody there.
  const options = {
    protocol: 'ctap2',
    ctap2Version: 'ctap2_1',
    transport: 'internal',
    hasResidentKey: true,
    hasUserVerification: true,
    isUserVerified: true,
    automaticPresenceSimulation: true,
    hasPrf,
  }
  authenticator = await tools.send('WebAuthn.addVirtualAuthenticator', { options })
}

beforeEach(() => tools.send('WebAuthn.enable'))
afterEach(async () => {
  await tools.send('WebAuthn.removeVirtualAuthenticator', authenticator)
  await tools.send('WebAuthn.disable')
})

test('a passkey of this device knows the password of one note, until it is forgotten', async () => {
  await plugIn(true)
  expect(await canUnlockWithDevice()).toBe(true)
  const [key, other] = ['a', 'b'].map((id) => deviceUnlockKey('["ann","wss://x"]', id)) as [string, string]
  // The second record parses but has no id, salt or box, so reading it must give undefined.
  const store = memoryKeyValue({
    [key]: JSON.stringify(await createDeviceUnlock('secret', key)),
    [other]: '{}',
  })
  const record = storedDeviceUnlock(key, store)!
  expect(await openDeviceUnlock(record, key)).toBe('secret')
  // The storage key is bound into the box as additional data, so the right passkey still fails
  // under another note's key.
  await expect(openDeviceUnlock(record, other)).rejects.toThrow()
  expect(storedDeviceUnlock(other, store)).toBeUndefined()
  // It opens the note of the same account at another region, too.
  const keysAt = (scope: string) => deviceUnlockKeys(scope, 'a', store)
  expect([keysAt('["ann","wss://y"]'), keysAt('["bob","wss://x"]')]).toEqual([[key], []])
  // Goes by the scope within the key and never reads the value, so the incomplete record
  // disappears too.
  forgetDeviceUnlocks(['["ann","wss://x"]'], store)
  expect(store.keys()).toEqual([])
})

test('a device that keeps no secret for a passkey says so', async () => {
  // The passkey itself is created; the error comes from the following `get`, which returns no PRF
  // result.
  await plugIn(false)
  await expect(createDeviceUnlock('secret', 'k')).rejects.toThrow('此设备无法使用通行密钥解锁')
})

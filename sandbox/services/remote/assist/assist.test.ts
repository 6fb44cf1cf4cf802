/*
 * Follows one request for assistance from the asking to the end. The code works for the one who
 * asked but not for a stranger, lin agrees without a phone, and a bad key leaves a fault without
 * ending the session.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../../server.ts'
import { TestPhone } from '../../../testPhone.ts'

let sandbox: Sandbox
beforeAll(async () => {
  sandbox = await startSandbox({ speed: 50 })
})
afterAll(() => sandbox.close())

const path = '/app/remote-assistance'

test('a friend who has no phone here agrees, and only the two know of it', async () => {
  const [phone, stranger] = await Promise.all([TestPhone.connect(sandbox), TestPhone.connect(sandbox)])
  // With 'request' the sender wants control, so lin is the owner.
  const { body } = await phone.ask('POST', path, { to: 'lin', direction: 'request' })
  const { code, id } = body.session
  expect(body.session).toMatchObject({ state: 'pending', ownerUsername: 'lin', code: expect.any(String) })
  expect((await phone.ask('POST', `${path}/join`, { code })).body.session.id).toBe(id)
  expect((await stranger.ask('POST', `${path}/join`, { code })).status).toBe(404)
  const state = async () => (await phone.ask('GET', `${path}/${id}`)).body.session
  await expect.poll(state).toMatchObject({ state: 'accepted', hostDevice: 'pc-lin' })
  // The row holds the code only while the offer is pending.
  expect(await state()).not.toHaveProperty('code')
  // Checked before the bad key below, which causes a fault on purpose.
  expect(sandbox.faults()).toEqual([])

  // Decodes to three bytes, too few for a public key on this curve.
  phone.send({ t: 'friend-remote-bind', sessionId: id, publicKey: 'AAAA' })
  await expect
    .poll(() => sandbox.faults(phone.account))
    .toMatchObject([{ where: 'frame friend-remote-bind' }])
  phone.send({ t: 'friend-remote-end', sessionId: id })
  await expect.poll(state).toMatchObject({ state: 'ended' })
  // What has ended can't be ended again.
  expect((await phone.ask('POST', `${path}/${id}/end`)).status).toBe(409)
  for (const one of [phone, stranger]) one.close()
})

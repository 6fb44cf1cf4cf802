/*
 * Follows one sub-account through its life against a running sandbox: created, signed in,
 * disabled, deleted. The steps build on each other, so their order matters, and the owner's phone
 * stays connected throughout to make the changes.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../server.ts'
import { TestPhone } from '../../testPhone.ts'
import { request } from '../../testRequest.ts'

let sandbox: Sandbox

beforeAll(async () => {
  sandbox = await startSandbox()
})
afterAll(() => sandbox.close())

test('a member signs in until its account is disabled, and spends what its owner has', async () => {
  const owner = await TestPhone.connect(sandbox)
  const password = 'secret-alice'
  const { username } = (
    await owner.ask('POST', '/account/subs', { name: 'alice', password, quotaMonthly: 5, note: '' })
  ).body
  expect(username).toBe(`${owner.account}:alice`)
  const member = await TestPhone.connect(sandbox, { username: String(username), password })
  expect((await member.ask('GET', '/account/me')).body).toMatchObject({
    credits: sandbox.world.accounts.get(owner.account)!.credits,
    subInfo: { parentUsername: owner.account, quotaMonthly: 5 },
  })

  const { subs } = (await owner.ask('GET', '/account/subs')).body as { subs: { id: string }[] }
  // The id contains a slash, so sub/1 must travel as sub%2F1 to stay one path segment.
  const path = `/account/subs/${encodeURIComponent(subs[0]!.id)}`
  await owner.ask('POST', path, { disabled: true })
  // Waits for the member's phone to be disconnected before trying a fresh login, which must fail
  // too.
  await member.until(() => member.isClosed)
  expect((await request(sandbox.url, 'POST', '/login', { username, password })).status).toBe(403)
  await owner.ask('DELETE', path)
  expect((await owner.ask('GET', '/account/subs/capacity')).body.capacity).toMatchObject({ used: 0 })
})

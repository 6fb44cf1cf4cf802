/*
 * Follows delegations over HTTP, from the queue to the receipt and from closing to being
 * forgotten. The tests share a sandbox, but each connects its own phone and sends its orders for
 * that phone's account.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../server.ts'
import { TestPhone } from '../../testPhone.ts'

let sandbox: Sandbox

beforeAll(async () => {
  sandbox = await startSandbox({ speed: 200 })
})

afterAll(() => sandbox.close())

const connect = async () => {
  const phone = await TestPhone.connect(sandbox)
  const order = (action: string, fields: object = {}) =>
    sandbox.control({ action, account: phone.account, ...fields }) as { id: string }
  const list = async () => (await phone.ask('GET', '/app/delegations?limit=30')).body.delegations
  return { phone, order, list }
}

test('a colleague carries out a task by themselves', async () => {
  const { phone, order, list } = await connect()
  // Holding the clock keeps the delegation from moving on, so that 'queued' can be seen reliably
  // before goOn lets it run.
  const goOn = sandbox.world.clock.hold()
  const { id } = order('delegate', { task: '写周报' })
  expect(await list()).toMatchObject([{ id, status: 'queued', task: '写周报', receipts: 0 }])
  goOn()
  await expect.poll(list).toMatchObject([{ id, status: 'done', outcome: 'done', receipts: 1 }])
  expect(sandbox.faults(phone.account)).toEqual([])
})

test('tracking ends once, and what is tidied away is gone', async () => {
  const { phone, order } = await connect()
  const { id } = order('delegation', { status: 'running' })
  const path = `/app/delegations/${id}`
  const close = async () => (await phone.ask('POST', `${path}/close-tracking`, {})).status
  // Array elements are evaluated in order, so the second close meets a delegation that has already
  // ended and gets 409.
  expect([await close(), await close()]).toEqual([200, 409])
  expect((await phone.ask('GET', path)).body.delegation).toMatchObject({ id, status: 'failed' })
  order('forgetDelegations')
  expect(await phone.ask('GET', path)).toMatchObject({ status: 404, body: { error: 'delegation not found' } })
  expect(sandbox.faults(phone.account)).toEqual([])
  // The limit must be given; leaving it out is a bad request.
  expect((await phone.ask('GET', '/app/delegations')).status).toBe(400)
})

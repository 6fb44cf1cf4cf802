/*
 * Plays a phone against a sandbox server that is started once for the whole run. employ gives a
 * test its own account and organisation, so the punches of one test can't count in another. What a
 * phone can't arrange for itself, such as shifts and trips, goes through sandbox.control.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../../server.ts'
import { TestPhone } from '../../../testPhone.ts'

let sandbox: Sandbox

beforeAll(async () => {
  sandbox = await startSandbox({ speed: 200 })
})

afterAll(() => sandbox.close())

async function employ() {
  const phone = await TestPhone.connect(sandbox)
  const { org } = sandbox.control({ action: 'organisation', account: phone.account }) as { org: string }
  const path = `/app/oa/orgs/${org}/attendance`
  const about = { account: phone.account, org }
  // All seven weekdays are workdays, so the results don't depend on the day of the run: the
  // overview has a next punch only on days when somebody is expected.
  sandbox.control({ action: 'shift', ...about, workdays: [0, 1, 2, 3, 4, 5, 6] })
  return {
    about,
    overview: async () => (await phone.ask('GET', path)).body,
    punch: (more: object = {}) => phone.ask('POST', `${path}/punch`, { source: 'mobile', ...more }),
    photo: async () => {
      const headers = { ...phone.headers, 'content-type': 'application/octet-stream' }
      const body = new Uint8Array([1, 2, 3])
      const reply = await fetch(`${sandbox.url}/cn/app/im/upload?name=a.jpg`, {
        method: 'POST',
        headers,
        body,
      })
      return ((await reply.json()) as { id: string }).id
    },
  }
}

test('the first punch of a day means coming, each later one going', async () => {
  const { overview, punch } = await employ()
  expect((await overview()).me.next.kind).toBe('in')
  expect((await punch()).body.kind).toBe('in')
  expect((await overview()).me.next.kind).toBe('out')
  expect((await punch({ geo: { lat: 31, lng: 121 } })).body.kind).toBe('out')
  expect((await overview()).today.out.method).toBe('geo')
})

test('a field punch needs a trip and counts once, however often it is sent', async () => {
  const { about, overview, photo, punch } = await employ()
  const request = {
    mode: 'field',
    approvalId: 'none',
    kind: 'in',
    requestId: 'request-1',
    geo: { lat: 30, lng: 120 },
    photos: [await photo()],
  }
  // The photo exists, so it is the approval that fails here. A rejected punch leaves no receipt,
  // which is why the same request id works again below.
  expect(await punch(request)).toMatchObject({
    status: 422,
    body: { outcome: 'rejected', safeToAbandon: true, requestId: 'request-1' },
  })
  sandbox.control({ action: 'trip', ...about })
  const { field } = await overview()
  const sound = { ...request, approvalId: field.trips[0].id }
  const first = await punch(sound)
  // The stored receipt comes back, equal down to its time. Without it, this second punch would be
  // recorded as going, and today.out would exist.
  expect(await punch(sound)).toEqual(first)
  expect((await overview()).today).toMatchObject({ in: { method: 'field', field: { place: '杭州' } } })
  expect((await overview()).today.out).toBeUndefined()
})

test('the demo account has years behind it, and one punch to make up for', async () => {
  const demo = await TestPhone.connect(sandbox, sandbox.demo)
  const { alerts } = (await demo.ask('GET', '/app/oa/orgs/org-juniper/attendance')).body.me
  expect(alerts).toContainEqual(expect.objectContaining({ kind: 'missing_out', makeupPending: false }))
})

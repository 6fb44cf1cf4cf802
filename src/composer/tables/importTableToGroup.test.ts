/*
 * Runs imports against a sandbox relay and hinders single requests, so that answers get lost or
 * fail. The cases circle around one rule: a paste that didn't come to its end is continued when it
 * comes again, while a finished one makes another table. Counting the tables on the relay shows
 * which of the two happened.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { importTableToGroup } from './importTableToGroup.ts'

const phones = testPhone(startSandbox)

beforeAll(() => {
  const stored = memoryKeyValue()
  vi.stubGlobal('localStorage', {
    // Web Storage gives null for a missing key, so the stub does too.
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: stored.set,
    removeItem: stored.remove,
  })
})

test('a table goes to the cloud, and to the group that it was pasted into', async () => {
  const account = phones.newAccount()
  const ctl = await phones.signIn(account)
  const grid = [
    ['店', '价'],
    ['云岭', '82'],
  ]
  // Both rows count, the head included; the relay chose the name, as none was given.
  expect(await importTableToGroup(ctl, grid)).toEqual({ title: '导入的表格', rows: 2 })
  const group = { action: 'group', account: account.username, title: '徒步', members: ['lin'] }
  const { conv } = phones.sandbox.control(group) as { conv: string }
  // One lost answer doesn't make it a failure.
  const request = 'POST /app/tables/:id/groups'
  phones.sandbox.control({ action: 'hinder', account: account.username, request })
  expect(await importTableToGroup(ctl, grid, { title: '到店价', conv })).toEqual({ title: '到店价', rows: 2 })
  // The table is made before the group is asked, so this error tells of a table that exists.
  expect(await importTableToGroup(ctl, grid, { conv: 'g:elsewhere' })).toEqual({
    error: '表格已建但挂群失败:不在这个群里',
  })
  expect(await importTableToGroup(ctl, [])).toEqual({ error: '表格是空的' })
})

test('a table that its group didn’t get is there once when it is pasted again', async () => {
  const account = phones.newAccount()
  const ctl = await phones.signIn(account)
  const grid = [['店'], ['云岭']]
  const { conv } = phones.sandbox.control({
    action: 'group',
    account: account.username,
    title: '徒步',
    members: ['lin'],
  }) as { conv: string }
  const add = (conv?: string) => importTableToGroup(ctl, grid, { title: '到店价', conv })
  const tables = async () => {
    const { mine, groupTables } = (await signedInTo(ctl).ask('GET', '/app/tables', { as: 'oa' }))!.ok!
    return [mine, groupTables].map((rows) => (rows as object[]).length)
  }
  // The table is made but not attached, so the paste stays on record.
  await add('g:elsewhere')
  expect(await tables()).toEqual([1, 0])
  // The group isn't part of the digest of title and grid, so this counts as the same paste and
  // attaches the first table.
  expect(await add(conv)).toMatchObject({ title: '到店价' })
  expect(await tables()).toEqual([1, 1])
  // Once it has arrived, the same paste is meant as another one.
  await add(conv)
  expect(await tables()).toEqual([2, 2])
})

test('a table whose answer was lost is there once when it is pasted again after a reload', async () => {
  const account = phones.newAccount()
  const grid = [
    ['店', '价'],
    ['云岭', '82'],
  ]
  const { ask } = signedInTo(await phones.signIn(account))
  // Signs in anew for each paste, so what was begun has to come from storage, as after a reload.
  const paste = async () => importTableToGroup(await phones.signIn(account), grid)
  const own = async () => ((await ask('GET', '/app/tables', { as: 'oa' }))!.ok!.mine as object[]).length
  const hinder = (request: string, more = {}) =>
    phones.sandbox.control({ action: 'hinder', account: account.username, request, ...more })

  hinder('POST /app/tables/import-grid')
  // Nor can anybody look at once.
  hinder('GET /app/tables/:id', { error: '线路故障' })
  // The answer was lost and the search for the table failed too, so the paste stays on record for
  // the next try.
  expect((await paste()).error).toBeTruthy()
  expect(await paste()).toMatchObject({ title: '导入的表格' })
  expect(await own()).toBe(1)
  // Now it is known to be there, and the same once more is another one.
  await paste()
  expect(await own()).toBe(2)
})

test('no other table is taken for a pasted one that never arrived', async () => {
  const ctl = await phones.signIn()
  const { ask } = signedInTo(ctl)
  const add = () => importTableToGroup(ctl, [['店'], ['云岭']], { title: '到店价' })
  const { fetch } = globalThis
  const line = vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, init) => {
    // Fails before the request leaves: the relay never gets this table, but the paste is already
    // on record with the tables before it.
    if (String(input).endsWith('import-grid')) throw new TypeError('Failed to fetch')
    return fetch(input, init)
  })
  expect((await add()).error).toBeTruthy()
  line.mockRestore()
  // This table is new since the paste, but the head cell 店 isn't in it, so the search passes it by
  // and the next add makes its own.
  const other = (await ask('POST', '/app/tables', { as: 'oa', body: { title: '' } }))!.ok!
  const body = { ops: [{ t: 'table.rename', title: '排班' }] }
  await ask('POST', `/app/tables/${other.id}/ops`, { as: 'oa', body })
  expect(await add()).toMatchObject({ title: '到店价' })
})

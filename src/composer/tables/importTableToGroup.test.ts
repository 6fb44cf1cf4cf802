import { expect, test, vi } from 'vitest'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { importTableToGroup } from './importTableToGroup.ts'

const phones = testPhone(startSandbox)

test('a table goes to the cloud, and to the group that it was pasted into', async () => {
  const account = phones.newAccount()
  const ctl = await phones.signIn(account)
  const grid = [
    ['店', '价'],
    ['云岭', '82'],
  ]
  expect(await importTableToGroup(ctl, grid)).toEqual({ title: '导入的表格', rows: 2 })
  const group = { action: 'group', account: account.username, title: '徒步', members: ['lin'] }
  const { conv } = phones.sandbox.control(group) as { conv: string }
  expect(await importTableToGroup(ctl, grid, { title: '到店价', conv })).toEqual({ title: '到店价', rows: 2 })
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
  await add('g:elsewhere')
  expect(await tables()).toEqual([1, 0])
  expect(await add(conv)).toMatchObject({ title: '到店价' })
  expect(await tables()).toEqual([1, 1])
  // Once it has arrived, the same paste is meant as another one.
  await add(conv)
  expect(await tables()).toEqual([2, 2])
})

test('one that got its title meanwhile isn’t taken for the pasted one, which never arrived', async () => {
  const ctl = await phones.signIn()
  const { ask } = signedInTo(ctl)
  const other = (await ask('POST', '/app/tables', { as: 'oa', body: { title: '' } }))!.ok!
  const add = () => importTableToGroup(ctl, [['店'], ['云岭']], { title: '到店价' })
  const { fetch } = globalThis
  const line = vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, init) => {
    if (String(input).endsWith('import-grid')) throw new TypeError('Failed to fetch')
    return fetch(input, init)
  })
  expect((await add()).error).toBeTruthy()
  line.mockRestore()
  const body = { ops: [{ t: 'table.rename', title: '排班' }] }
  await ask('POST', `/app/tables/${other.id}/ops`, { as: 'oa', body })
  expect(await add()).toMatchObject({ title: '到店价' })
})

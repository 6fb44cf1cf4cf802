import { expect, test } from 'vitest'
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

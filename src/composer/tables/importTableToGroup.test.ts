import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../../sandbox/server.ts'
import { TestPhone } from '../../../sandbox/testPhone.ts'
import { importTableToGroup } from './importTableToGroup.ts'

let sandbox: Sandbox
beforeAll(async () => {
  sandbox = await startSandbox({ speed: 200 })
})
afterAll(() => sandbox.close())

test('a table goes to the cloud, and to the group that it was pasted into', async () => {
  const phone = await TestPhone.connect(sandbox, sandbox.demo)
  const httpAuth = () => ({ base: `${sandbox.url}/cn`, token: phone.token })
  const ctl = { account: 'demo', username: 'demo', httpAuth }
  const grid = [
    ['店', '价'],
    ['云岭', '82'],
  ]
  expect(await importTableToGroup(ctl, grid)).toEqual({ title: '导入的表格', rows: 2 })
  const { conversations } = (await phone.ask('GET', '/app/im/conversations?private=1&activityVersion=3')).body
  const { id: conv } = conversations.find(({ kind }: { kind: string }) => kind === 'group')
  expect(await importTableToGroup(ctl, grid, { title: '到店价', conv })).toEqual({ title: '到店价', rows: 2 })
  expect(await importTableToGroup(ctl, grid, { conv: 'g:elsewhere' })).toEqual({
    error: '表格已建但挂群失败:不在这个群里',
  })
  expect(await importTableToGroup(ctl, [])).toEqual({ error: '表格是空的' })
  expect(sandbox.faults()).toEqual([])
})

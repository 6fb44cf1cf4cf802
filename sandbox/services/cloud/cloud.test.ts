import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../server.ts'
import { TestPhone } from '../../testPhone.ts'

let sandbox: Sandbox

beforeAll(async () => {
  sandbox = await startSandbox({ speed: 1000 })
})

afterAll(() => {
  expect(sandbox.faults()).toEqual([])
  return sandbox.close()
})

test('a cloud assistant runs each request once and hands its answers over in pages', async () => {
  const phone = await TestPhone.connect(sandbox)
  await phone.ask('POST', '/cloud/claim', { requestKey: 'k' })
  const [workspace] = (await phone.ask('GET', '/cloud/workspaces')).body.workspaces
  const { workspaceId, generation } = workspace
  const command = { id: 'c-1', method: 'memory.delete', params: { id: 'm1' } }
  const order = { workspaceId, requestId: 'r-1', expectedGeneration: generation, command }
  const receipt = (await phone.ask('POST', '/cloud/rpc', order)).body
  expect((await phone.ask('POST', '/cloud/rpc', order)).body).toEqual(receipt)
  expect((await phone.ask('GET', `/cloud/rpc/${receipt.rpcId}?after=0`)).body).toEqual({
    responses: [{ seq: 1, response: { id: 'c-1', ok: true, result: { removed: true } } }],
    state: 'done',
    done: true,
    nextSeq: 1,
  })
  const notices = `/cloud/rpc/notices?workspaceId=${workspaceId}&after=0`
  expect((await phone.ask('GET', notices)).body).toEqual({
    generation: 1,
    responses: [],
    nextSeq: 0,
  })
})

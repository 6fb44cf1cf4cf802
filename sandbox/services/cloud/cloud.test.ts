/*
 * Takes one cloud assistant through a whole exchange on a sandbox shared by the file: claim, wait
 * until ready, send a command, read its reply and the notices. The steps build on each other,
 * since the generation and the rpcId come from earlier answers.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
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
  // Both claims carry the same requestKey and are sent without waiting for each other, so they
  // must still end at one workspace.
  const claims = [1, 2].map(() => phone.ask('POST', '/cloud/claim', { requestKey: 'k' }))
  const [first, second] = await Promise.all(claims)
  expect(second!.body.workspaceId).toBe(first!.body.workspaceId)
  // A fresh claim is not ready at once; the failing expect inside makes waitFor ask again.
  const workspace = await vi.waitFor(async () => {
    const [row] = (await phone.ask('GET', '/cloud/workspaces')).body.workspaces
    expect(row.state).toBe('ready')
    return row
  })
  const { workspaceId, generation } = workspace
  const command = { id: 'c-1', method: 'memory.delete', params: { id: 'm1' } }
  const order = { workspaceId, requestId: 'r-1', expectedGeneration: generation, command }
  const receipt = (await phone.ask('POST', '/cloud/rpc', order)).body
  // The rpcId is random, so an equal receipt shows that the repeat found the running command and
  // started no second one.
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

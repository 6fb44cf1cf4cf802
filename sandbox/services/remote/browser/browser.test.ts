/*
 * Drives the viewed browser the way a phone does, through relay commands against one running
 * sandbox. The helper look() opens a viewer, fetches a frame and returns functions that add the
 * lease's names to each command. One test follows a takeover from the first touch to the lost
 * lease; the table checks that malformed inputs are rejected and noted as faults.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../../server.ts'
import { TestPhone } from '../../../testPhone.ts'

let sandbox: Sandbox
beforeAll(async () => {
  sandbox = await startSandbox()
})
afterAll(() => sandbox.close())

interface Reply {
  ok: boolean
  code?: string
  state: { viewerId: string; leaseId: string; generation: number; phase: string }
  frame: { frameId: string; dataUrl: string; inputTargets: { id: string; x: number; y: number }[] }
}

/** A phone that looks at the browser of one of its conversations. */
async function look() {
  const phone = await TestPhone.connect(sandbox)
  const scope = { world: 'workspace', sessionId: 'main' }
  const send = async (method: string, params: object) =>
    (await phone.command(`browser.viewer.${method}`, { ...scope, ...params })).result as Reply
  const { state } = await send('open', { requestId: randomUUID() })
  const { viewerId, leaseId, generation } = state
  const ask = (method: string, params: object = {}) =>
    send(method, { viewerId, leaseId, generation, ...params })
  // One frame serves for all inputs of a test, because typing and tapping a field leave the same
  // page in place.
  const { frameId } = (await ask('frame')).frame
  // Counts up before each send, so the first input is 1, as a new lease expects.
  let seq = 0
  return { phone, send, ask, frameId, input: (input: object) => ask('input', { frameId, seq: ++seq, input }) }
}

const tap = (phase: string, y: number) => ({
  type: 'direct',
  interactionId: 'g',
  pointer: 'touch',
  phase,
  x: 0.5,
  y,
})

test('a browser is taken over by the first touch, and its lease ends with the next one', async () => {
  const { phone, send, ask, input } = await look()
  // On a page 800 high, 0.32 is y 256, inside the name field from 230 to 290. Start and end at one
  // place make a tap, which gives the field the focus that the edit needs.
  await input(tap('start', 0.32))
  await input(tap('end', 0.32))
  expect(await input({ type: 'edit', targetId: 'name', action: 'insert', text: '你好' })).toEqual({
    ok: true,
  })
  expect((await ask('frame')).state.phase).toBe('human')
  const whose = { account: phone.account, device: 'pc-studio' }
  expect(sandbox.control({ action: 'viewedPages', ...whose })).toMatchObject([
    { values: { name: '你好' }, focused: 'name' },
  ])
  // Completing twice with one id succeeds both times, as a repeated command would. A new id finds
  // the assistant in control already and is refused.
  const completionId = randomUUID()
  expect(await ask('complete', { completionId })).toMatchObject({ completed: true })
  expect(await ask('complete', { completionId })).toMatchObject({ completed: true })
  expect(await ask('complete', { completionId: randomUUID() })).toMatchObject({ code: 'not_controlling' })
  // Another requestId starts a new lease, while ask still sends the names of the old one.
  await send('open', { requestId: randomUUID() })
  expect(await ask('frame')).toEqual({ ok: false, code: 'lease_expired' })
  // Refusals with a code, such as the two above, are ordinary answers and don't count as faults.
  expect(sandbox.faults(phone.account)).toEqual([])
  phone.close()
})

test.each([
  ['an input out of turn', { seq: 7, input: { type: 'reload' } }, 'input 1 comes next, not 7'],
  ['a place beside the page', { seq: 1, input: tap('start', 2) }, 'must lie between 0 and 1'],
  ['an unknown input', { seq: 1, input: { type: 'viewport' } }, 'input.type must be one of'],
  ['more than an input needs', { seq: 1, input: { type: 'back', url: 'x' } }, 'unknown field url'],
])('%s is a fault', async (_, params, fault) => {
  // Uses ask instead of input, because the rows choose their own seq.
  const { phone, ask, frameId } = await look()
  await expect(ask('input', { frameId, ...params })).rejects.toThrow(fault)
  // The phone's rejection and the noted fault carry the same text.
  expect(sandbox.faults(phone.account)).toMatchObject([{ what: expect.stringContaining(fault) }])
  phone.close()
})

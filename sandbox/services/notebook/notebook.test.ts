/*
 * Runs the notebook against a real sandbox, through a test phone that sends requests and hears
 * events. The tests follow one note through its revisions, read a long list of changes in pages,
 * and send contents that must be turned down. All of them share one sandbox, so what a test leaves
 * behind in it, such as faults, must be cleared by that test.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../server.ts'
import { TestPhone } from '../../testPhone.ts'
import { bodyOf } from './notes.ts'

let sandbox: Sandbox

beforeAll(async () => {
  sandbox = await startSandbox({ speed: 200 })
})

afterAll(() => sandbox.close())

const contentOf = (markdown: string, about: object = { folder: '', tags: [] }) => ({
  title: 'Plan',
  body: bodyOf(about, markdown),
  attachments: [],
})

test('a note goes up by revisions, each once, and comes down as it is now', async () => {
  const phone = await TestPhone.connect(sandbox)
  const push = (baseRevision: number, content: object | null, mutationId = randomUUID()) =>
    phone.ask('POST', '/app/notebook', { id: 'a', baseRevision, mutationId, content })
  // Listening begins before the push, so that its event cannot slip by unheard.
  const heard = phone.next('notebook')
  const first = randomUUID()
  const receipt = { status: 200, body: { id: 'a', revision: 1 } }
  expect(await push(0, contentOf('one'), first)).toMatchObject(receipt)
  expect(await heard).toMatchObject({ event: 'changed' })
  // The same mutation id gets the first receipt again, although base revision 0 is out of date by
  // now: receipts are looked up before revisions are compared.
  expect(await push(0, contentOf('one'), first)).toMatchObject(receipt)
  // A new mutation id with the same old base is a real conflict, and the answer carries the
  // current row.
  expect(await push(0, contentOf('two'))).toMatchObject({
    status: 409,
    body: { error: 'revision_conflict', current: { id: 'a', revision: 1 } },
  })
  await push(1, contentOf('two'))
  const { body } = await phone.ask('GET', '/app/notebook?since=0&limit=50')
  expect(body).toMatchObject({
    changes: [{ id: 'a', revision: 2, content: contentOf('two') }],
    hasMore: false,
  })
  // before is exclusive: of revisions 1 and 2, only 1 is earlier than 2.
  expect((await phone.ask('GET', '/app/notebook/a/revisions?before=2&limit=30')).body).toMatchObject({
    revisions: [{ revision: 1, content: contentOf('one') }],
    hasMore: false,
  })
  // Deleting adds a revision without content, so phones that read on from sync_version learn of it
  // as revision 3.
  await push(2, null)
  expect((await phone.ask('GET', `/app/notebook?since=${body.sync_version}&limit=50`)).body).toMatchObject({
    changes: [{ id: 'a', revision: 3, content: null }],
  })
})

test('pages of changes go on where the last one ended', async () => {
  const phone = await TestPhone.connect(sandbox)
  for (let at = 0; at < 60; at++)
    sandbox.control({ action: 'write-note', account: phone.account, title: `${at}`, markdown: '' })
  const { body } = await phone.ask('GET', '/app/notebook?since=0&limit=50')
  expect([body.changes.length, body.hasMore]).toEqual([50, true])
  // The first page ends at its 50th change and hands out that counter, so the second holds the
  // other 10 of 60.
  const rest = (await phone.ask('GET', `/app/notebook?since=${body.sync_version}&limit=50`)).body
  expect([rest.changes.length, rest.hasMore]).toEqual([10, false])
})

/**
 * The salt has 16 bytes and the iv 12, as the reader demands, so the locked notes below fail for
 * their title or text alone.
 */
const cipher = {
  salt: Buffer.alloc(16).toString('base64'),
  iv: Buffer.alloc(12).toString('base64'),
  data: 'AAAA',
}

test.each([
  ['a text without its metadata', { ...contentOf('x'), body: 'x' }],
  ['a locked note that tells its title', contentOf('', { cipher, sourceId: 'a' })],
  [
    'a locked note that tells its text',
    { ...contentOf('x', { cipher, sourceId: 'a' }), title: 'Locked note' },
  ],
])('%s is a fault of the phone', async (_, content) => {
  const phone = await TestPhone.connect(sandbox)
  const change = { id: 'a', baseRevision: 0, mutationId: 'm', content }
  expect((await phone.ask('POST', '/app/notebook', change)).status).toBe(400)
  expect(sandbox.faults()).toHaveLength(1)
  sandbox.world.faults.clear()
})

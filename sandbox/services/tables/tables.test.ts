/*
 * Tests formulas directly, then tables and documents through phones connected to a running
 * sandbox. One sandbox serves the whole file and is closed at the end, so what one test changes in
 * it is still there for the next. The table test makes its own table, while the document test
 * works on what the sandbox starts with.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../server.ts'
import { TestPhone } from '../../testPhone.ts'
import { evaluate } from './formula.ts'

let sandbox: Sandbox

beforeAll(async () => {
  sandbox = await startSandbox({ speed: 200 })
})

afterAll(() => sandbox.close())

// With 单价 3 and 数量 4, the second case is (3 + 1) * 4 - 2 / 4 = 15.5. The text 茶 isn't a number,
// and the open bracket has nothing after it, so both of those come to undefined.
test.each([
  ['{单价} * {数量}', 12],
  ['({单价} + 1) * {数量} - 2 / 4', 15.5],
  ['-{数量} * 0.1', -0.4],
  ['{单价} / {没有}', undefined],
  ['{名称} + 1', undefined],
  ['{单价} * (', undefined],
])('%s comes to %s', (expression, value) => {
  // 没有 is missing here, so the lookup gives undefined, which counts as 0; 3 / 0 is infinite and
  // therefore comes to nothing.
  const cells: Record<string, unknown> = { 单价: 3, 数量: 4, 名称: '茶' }
  expect(evaluate(expression, (name) => cells[name])).toBe(value)
})

test('a table changes for everybody, its formulas follow, and what its columns do not take is refused', async () => {
  const phone = await TestPhone.connect(sandbox)
  const { id } = (await phone.ask('POST', '/app/tables', { title: '' })).body
  const path = `/app/tables/${id}`
  // The operations of one call travel in a single request, and only its status comes back.
  const change = async (...ops: object[]) => (await phone.ask('POST', `${path}/ops`, { ops })).status
  await change(
    { t: 'col.add', name: '数量', type: 'number', config: {} },
    { t: 'col.add', name: '两倍', type: 'formula', config: { expression: '{数量} * 2' } },
    { t: 'row.add' },
  )
  const { columns, rows } = (await phone.ask('GET', path)).body
  // A new table already has columns of its own, and added ones get a higher ord, so the two from
  // above come last.
  const [count, twice] = columns.slice(-2)
  // The wait begins before the change is sent, so that the push can't slip by unnoticed.
  const push = phone.next('tables')
  expect(await change({ t: 'cell.set', row: rows[0].id, col: count.id, value: 21 })).toBe(200)
  expect(await push).toMatchObject({ event: 'ops', table: id, username: phone.account })
  const computed = async () => (await phone.ask('GET', path)).body.rows[0].computed
  expect(await computed()).toEqual({ [twice.id]: 42 })
  await change({ t: 'col.update', col: count.id, name: '件数' })
  // The result stays 42 only because the rename also rewrote the formula to {件数} * 2.
  expect(await computed()).toEqual({ [twice.id]: 42 })
  await change({ t: 'cell.set', row: rows[0].id, col: count.id, value: null })
  // An emptied number cell counts as 0, so the formula gives 0 and doesn't vanish.
  expect(await computed()).toEqual({ [twice.id]: 0 })

  expect(await change({ t: 'cell.set', row: rows[0].id, col: count.id, value: '21' })).toBe(400)
  // Empties the faults noted so far, after a refusal that the test provokes on purpose.
  sandbox.world.faults.clear()
  await change({ t: 'col.del', col: count.id })
  // The formula still names the deleted column, which now gives NaN, so its key is left out.
  expect(await computed()).toEqual({})
  // This phone has another account, with which the table isn't shared, and it gets the answer for
  // an unknown table.
  const other = await TestPhone.connect(sandbox)
  expect(await other.ask('GET', path)).toMatchObject({ status: 404, body: { error: '表不存在' } })
})

test('two people write one paragraph of a document; a refused change keeps what came before it', async () => {
  const [demo, lin] = await Promise.all([
    TestPhone.connect(sandbox, sandbox.demo),
    TestPhone.connect(sandbox, { username: 'lin', password: 'sandbox-lin' }),
  ])
  const { groupDocs, mine, sharedIn } = (await demo.ask('GET', '/app/docs')).body
  expect([mine.length, sharedIn.map(({ level }: { level: string }) => level), groupDocs.length]).toEqual([
    1,
    ['editor', 'viewer'],
    1,
  ])
  const path = `/app/docs/${sharedIn[0].id}`
  const { blocks } = (await demo.ask('GET', path)).body
  const { id: block } = blocks.find(({ kind }: { kind: string }) => kind === 'paragraph')
  const text = (words: string) => ({ type: 'paragraph', content: [{ type: 'text', text: words }] })
  const seen = lin.next('docs')
  await demo.ask('POST', `${path}/presence`, { block })
  expect(await seen).toMatchObject({ event: 'presence', username: 'demo', block })

  const added = {
    t: 'block.add',
    id: randomUUID(),
    after: block,
    kind: 'paragraph',
    content: text('新的一段'),
  }
  const ops = [{ t: 'block.set', block, kind: 'paragraph', content: text('我写的') }, added]
  await demo.ask('POST', `${path}/ops`, { ops })
  // The block's id is already in the document from the request before, so adding it again
  // conflicts.
  expect(await demo.ask('POST', `${path}/ops`, { ops: [added] })).toMatchObject({ status: 409 })
  sandbox.control({ action: 'write-in-doc', from: 'lin', text: '，还有我' })
  // The blocks are sorted by ord first, because the checks below depend on which block follows
  // which.
  const now = (await lin.ask('GET', path)).body.blocks.toSorted((a: Ord, b: Ord) => a.ord - b.ord)
  const at = now.findIndex(({ id }: { id: string }) => id === block)
  // The words of lin join the same paragraph as a second piece of text, behind those of demo.
  expect(now[at].content.content.map(({ text }: { text: string }) => text)).toEqual(['我写的', '，还有我'])
  expect(now[at + 1].id).toBe(added.id)
})

interface Ord {
  ord: number
}

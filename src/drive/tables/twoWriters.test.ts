/*
 * Runs the real `SharedItem` and `TableEditing` against a simulated relay that holds the one true
 * table. Phones send operations and fetch the table through `ask`, which delays and loses messages
 * by a seeded sequence; a push only says that something changed, not what. Time stands still until
 * a test advances the manual clock, so work is started first and awaited after the clock has
 * moved. Colleagues are either a second phone or direct changes to `relay.table`, which send no
 * push and are seen once the table is read again.
 */
import { expect, test } from 'vitest'
import { sleep } from '#platform/clock.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { Listeners } from '#shared/Listeners.ts'
import { SharedItem } from '../shared/SharedItem.ts'
import type { SharedCtl } from '../shared/sharedKind.ts'
import type { CloudTableOp } from './cloudTable.ts'
import { TableEditing } from './TableEditing.ts'
import { tableKind } from './tableKind.ts'

/**
 * A row as the relay sends it, with plain records where a row that has been read holds maps.
 */
interface RawRow {
  id: string
  ord: number
  cells: Record<string, unknown>
  styles: Record<string, object>
}

/** A table on a slow relay, where each request and each push takes a time of its own, and some get lost. */
class SlowRelay {
  readonly clock = new ManualClock()
  /**
   * A bad line loses some messages at random, while `isDown` fails every request before it has any
   * effect.
   */
  isBad = true
  isDown = false
  /**
   * Counts the requests with operations that got through, refused ones included. Tests compare it
   * to see whether a phone has sent anything, and new ids are made from it.
   */
  changes = 0
  readonly table = {
    role: 'editor',
    columns: ['mine', 'yours', 'ours', 'tick'].map((id, at) => ({
      id,
      name: id,
      type: id === 'tick' ? 'checkbox' : 'text',
      ord: at + 1,
    })),
    rows: ['r1', 'r2'].map((id, ord): RawRow => ({ id, ord, cells: {}, styles: {} })),
  }
  readonly #pushes = new Listeners<[{ event: string; table: string }]>()

  constructor(private seed: number) {}

  /** The same for the same seed. */
  random(below: number) {
    // A multiplicative generator modulo 2^31 - 1. The seed must not be 0, or it would stay 0. The
    // product stays below 2^53 and is therefore exact. From seed 1 the next is 48271, so
    // `random(400)` gives 271.
    this.seed = (this.seed * 48271) % 2147483647
    return this.seed % below
  }

  /**
   * Between 0 and 399 ms, drawn anew each time, so that a later message can overtake an earlier
   * one.
   */
  pause = () => sleep(this.random(400), this.clock)

  /** A phone, which finds in `storage` what it hadn't sent before it was started anew. */
  open(storage = memoryKeyValue()) {
    let isOff = false
    const ask = async (method: string, path: string, { body }: { body?: object } = {}) => {
      // Of eight equally likely fates, 0 loses the request, 1 loses the reply, 2 turns the reply
      // into a 502, and the other five let it through. On a good line nothing is drawn here and
      // the fate is 7.
      const fate = this.isBad ? this.random(8) : 7
      await this.pause()
      // The phone was restarted while the request was under way: the relay never gets it. After
      // the second pause it has been carried out, but the old phone no longer hears of it.
      if (isOff) return
      if (fate === 0 || this.isDown) return { error: '网络错误' }
      const refusal = path.endsWith('/ops') && this.#change((body as { ops: CloudTableOp[] }).ops)
      // The copy holds the table as it is now. It may be out of date when it arrives, and later
      // changes at the relay can't slip into it.
      const reply = method === 'GET' ? structuredClone(this.table) : {}
      await this.pause()
      if (isOff) return
      // The relay has already done the work here, yet the phone gets the same error as for a lost
      // request and can't tell the two apart.
      if (fate === 1) return { error: '网络错误' }
      if (fate === 2) return { error: '服务器错误', status: 502 }
      return refusal ? { error: refusal, status: 404 } : { ok: reply }
    }
    // Only pushes about tables are ever told; the other two subscriptions stay silent and merely
    // give back a way to end them.
    const ctl = {
      onTables: this.#pushes.add,
      onLinkRestored: () => () => {},
      onPrimaryChanged: () => () => {},
    }
    const kept = new KeptDrafts<{ ops: readonly unknown[] }>({
      storage,
      key: 'k',
      read: (value) => value as { ops: readonly unknown[] },
      clean: (draft) => draft,
    })
    const signIn = { ask, ctl: ctl as unknown as SharedCtl, me: 'me' }
    // The network never reports itself down, so a phone learns of an outage only from failed
    // requests.
    const network = { isDown: () => false, onChange: () => () => {} }
    const item = new SharedItem({ signIn, kind: tableKind, kept, clock: this.clock, network }, 't')
    // Operations that an earlier phone left in the same storage are handed over before anyone
    // subscribes.
    item.takeOver(kept.get(item.path)?.ops ?? [])
    const leave = item.subscribe(() => {})
    // The old phone falls silent, its pending requests included. The new one shares nothing with
    // it but the storage, so whatever wasn't kept there is gone.
    const restart = () => {
      leave()
      isOff = true
      return this.open(storage)
    }
    return { item, editing: new TableEditing(item), restart }
  }

  #change(ops: readonly CloudTableOp[]) {
    this.changes++
    // The push has a delay of its own and may come before or after the reply to the request that
    // caused it. It is sent for a refused request too.
    void this.pause().then(() => this.#pushes.tell({ event: 'ops', table: 't' }))
    // Operations run in order up to the first that names a missing column; those before it stay
    // carried out.
    for (const op of ops) if (!this.#carryOut(op)) return '没有这一列'
    return ''
  }

  #carryOut(op: CloudTableOp) {
    const { columns, rows } = this.table
    const column = 'col' in op && columns.find(({ id }) => id === op.col)
    if ('col' in op && !column) return false
    // The row must exist, or this throws. A phone is therefore expected not to send words for a
    // row that it knows to be gone.
    if (op.t === 'cell.set') rows.find(({ id }) => id === op.row)!.cells[op.col] = op.value
    if (op.t === 'cell.style') rows.find(({ id }) => id === op.row)!.styles[op.col] = op.style
    if (op.t === 'col.move' && column) column.ord = op.ord
    // Phones get the columns in the order of this list, so it is sorted again after each move.
    if (op.t === 'col.move') columns.sort((one, other) => one.ord - other.ord)
    if (op.t === 'col.add')
      columns.push({ id: `c${this.changes}`, name: op.name, type: op.type, ord: columns.at(-1)!.ord + 1 })
    if (op.t === 'col.del') columns.splice(columns.indexOf(column as (typeof columns)[0]), 1)
    if (op.t === 'row.add') rows.push({ id: `n${this.changes}`, ord: rows.length, cells: {}, styles: {} })
    return true
  }
}

test.each([20, 22, 38, 53, 56, 66, 95, 99])(
  'two people write in one table over a bad line, and what each wrote last is there: %i',
  async (seed) => {
    const relay = new SlowRelay(seed)
    const { clock } = relay
    let added = 0
    // Each writer has a column of their own, where the last text must survive, and both write in
    // 'ours', where it only matters that all see the same.
    const work = async (own: 'mine' | 'yours') => {
      let phone = relay.open()
      const last: Record<string, unknown> = {}
      await sleep(3000, clock)
      for (let step = 0; step < 14; step++) {
        const row = `r${relay.random(2) + 1}`
        const kind = relay.random(7)
        if (kind < 3) {
          // One text in three is empty, so that emptying a cell is tried as well.
          const text = relay.random(3) ? `${own} ${step}` : ''
          phone.editing.beginCellEdit({ row, col: own })
          phone.editing.type(text)
          phone.editing.leave()
          // Just after a restart the phone may have no table yet, and then nothing could be
          // written that would have to be found later.
          if (phone.item.snapshot().item) last[row] = text
        } else if (kind === 3) {
          phone.editing.beginCellEdit({ row, col: 'ours' })
          phone.editing.type(`${own} ${step}`)
          phone.editing.leave()
        } else if (kind === 4) phone.editing.style({ row, col: own }, (style) => ({ ...style, bold: true }))
        else if (kind === 5 && own === 'mine') phone.editing.beginCellEdit({ row, col: 'tick' })
        else if (kind === 5)
          phone.editing.moveColumn(relay.random(2) ? 'ours' : 'tick', relay.random(2) ? 1 : -1)
        else if (kind === 6 && relay.random(3) === 0) phone = phone.restart()
        else if (kind === 6 && own === 'mine') {
          added++
          // Repeated until it is confirmed. A lost reply mustn't lead to a second row, which the
          // count of rows at the end would show.
          while (!(await phone.item.operate({ t: 'row.add' }))) await sleep(500, clock)
        }
        // Two pauses in three are too short for a request to be sure of its answer, so changes
        // pile up on each other.
        await sleep(relay.random(3) ? 100 : 1500, clock)
      }
      return { phone, last }
    }
    // Both are started without being awaited: they sleep on the manual clock, and waiting for them
    // before it moves would never end.
    const both = [work('mine'), work('yours')] as const
    await clock.advance(40_000)
    // From here on no message is lost, and the phones have 200 seconds to send what is left and
    // read the table anew.
    relay.isBad = false
    await clock.advance(200_000)
    const [one, other] = await Promise.all(both)
    const cells = relay.table.rows.map(({ cells }) => cells)
    const seen = ({ phone }: typeof one) => {
      const { columns, rows } = phone.item.snapshot().item!
      return [columns.map(({ id }) => id), rows.map((row) => row.cells.get('ours') ?? '')]
    }
    expect(seen(one)).toEqual([relay.table.columns.map(({ id }) => id), cells.map(({ ours }) => ours ?? '')])
    expect(seen(other)).toEqual(seen(one))
    expect(cells).toHaveLength(2 + added)
    // Only the two first rows are compared, as no text is written in the added ones. A cell never
    // written and an emptied one both count as ''.
    for (const [at, id] of ['r1', 'r2'].entries()) {
      expect(cells[at]!.mine ?? '').toBe(one.last[id] ?? '')
      expect(cells[at]!.yours ?? '').toBe(other.last[id] ?? '')
    }
    // Where both have written over each other during an outage, one keeps what isn't there.
    for (const { phone } of [one, other]) {
      const { adrift, error } = phone.item.snapshot()
      expect(error !== '').toBe(adrift !== '')
    }
    const { changes } = relay
    await clock.advance(100_000)
    // Once all is settled, 100 more seconds bring no further operations: the phones don't keep
    // sending what is already there.
    expect(relay.changes).toBe(changes)
  },
)

test('words whose row was deleted meanwhile are told, and kept until they are given up', async () => {
  const relay = new SlowRelay(1)
  relay.isBad = false
  const { clock, table } = relay
  let phone = relay.open()
  await clock.advance(1000)
  phone.editing.beginCellEdit({ row: 'r2', col: 'mine' })
  phone.editing.type('三箱橙汁')
  const [row] = table.rows.splice(1)
  // The phone learns that the row is gone while the field is still open, so leaving it writes to a
  // place that no longer exists.
  void phone.item.reload()
  await clock.advance(1000)
  phone.editing.leave()
  await clock.advance(1000)
  const { changes } = relay
  phone = phone.restart()
  await clock.advance(5000)
  // The words outlived the restart through the storage, and the unchanged count shows that they
  // weren't sent to the relay in vain.
  expect(phone.item.snapshot()).toMatchObject({ adrift: '三箱橙汁', refused: 1 })
  expect([phone.item.snapshot().error, relay.changes]).toEqual([
    expect.stringContaining('内容还留着'),
    changes,
  ])
  // With the row back and the table read again, the kept words have their place and go out without
  // being typed anew.
  table.rows.push(row!)
  void phone.item.reload()
  await clock.advance(5000)
  expect([phone.item.snapshot().adrift, row!.cells.mine]).toEqual(['', '三箱橙汁'])
})

test('after an outage an older value doesn’t take the place of a newer one; it is told, and kept', async () => {
  const relay = new SlowRelay(1)
  relay.isBad = false
  const { clock, table } = relay
  let phone = relay.open()
  await clock.advance(1000)
  const write = (text: string) => {
    phone.editing.beginCellEdit({ row: 'r1', col: 'ours' })
    phone.editing.type(text)
    phone.editing.leave()
  }
  relay.isDown = true
  for (const text of ['20 箱', '24 箱']) write(text)
  await clock.advance(1000)
  // The phone knows of an empty cell and of its own '20 箱' as values to replace. '30 箱' is
  // neither, so '24 箱' is held back instead of being written over it.
  table.rows[0]!.cells.ours = '30 箱'
  phone = phone.restart()
  relay.isDown = false
  await clock.advance(60_000)
  // Neither does it when somebody comes back to the table, or has it read anew.
  void phone.item.reload()
  await clock.advance(1000)
  expect(phone.item.snapshot()).toMatchObject({ adrift: '24 箱', refused: 1 })
  expect(table.rows[0]!.cells.ours).toBe('30 箱')
  // This is typed by somebody who sees '30 箱' in the cell, so it may replace that, and the older
  // trouble is over.
  write('54 箱')
  await clock.advance(1000)
  expect([phone.item.snapshot().error, table.rows[0]!.cells.ours]).toEqual(['', '54 箱'])
})

test('what a colleague writes in a cell while somebody types there stays; the words typed are told, and kept', async () => {
  const relay = new SlowRelay(1)
  relay.isBad = false
  const { clock, table } = relay
  const { editing, item } = relay.open()
  await clock.advance(1000)
  const colleagueWrites = async (text: string) => {
    table.rows[0]!.cells.ours = text
    void item.reload()
    await clock.advance(1000)
  }
  editing.beginCellEdit({ row: 'r1', col: 'ours' })
  await colleagueWrites('20 箱')
  // Whoever begins only now has seen that.
  editing.type('24 箱')
  editing.keepText()
  await clock.advance(1000)
  expect(table.rows[0]!.cells.ours).toBe('24 箱')
  // The field is still open after `keepText`, and what it last knew there was its own '24 箱'. The
  // new '30 箱' is therefore a colleague's, and the longer text typed next must not replace it.
  await colleagueWrites('30 箱')
  editing.type('24 箱橙汁')
  editing.leave()
  await clock.advance(1000)
  expect(item.snapshot()).toMatchObject({ adrift: '24 箱橙汁', refused: 1 })
  expect(table.rows[0]!.cells.ours).toBe('30 箱')
})

test.each(['before', 'after'] as const)(
  'whoever deletes a column %s they hear that a colleague has deleted it is told of no trouble',
  async (when) => {
    const relay = new SlowRelay(1)
    relay.isBad = false
    const { clock, table } = relay
    const { item } = relay.open()
    await clock.advance(1000)
    // The column goes at the relay without a push. In the first case the phone still shows it and
    // is refused by the relay; in the second it has already read the table without it.
    table.columns.splice(0, 1)
    if (when === 'after') void item.reload()
    await clock.advance(when === 'after' ? 1000 : 0)
    const deletion = item.operate({ t: 'col.del', col: 'mine' })
    await clock.advance(3000)
    expect(await deletion).toBe(true)
    expect(item.snapshot().error).toBe('')
    expect(item.snapshot().item!.columns.map(({ id }) => id)).toEqual(['yours', 'ours', 'tick'])
  },
)

test('a row is there to be written in as soon as it is said to be added', async () => {
  const relay = new SlowRelay(1)
  relay.isBad = false
  const { item } = relay.open()
  await relay.clock.advance(1000)
  // The rows are counted at the very moment the promise resolves, so the new one must already be
  // in the snapshot: two from the start and one added.
  const rows = item.operate({ t: 'row.add' }).then(() => item.snapshot().item!.rows.length)
  await relay.clock.advance(3000)
  expect(await rows).toBe(3)
})

test('a row that the relay never heard of is added at the next try, though a colleague has written in one since', async () => {
  const relay = new SlowRelay(1)
  relay.isBad = false
  const { clock, table } = relay
  const { editing, item } = relay.open()
  await clock.advance(1000)
  relay.isDown = true
  // This try fails with the outage, and the row it asked for never comes into being.
  void editing.addRow()
  await clock.advance(1000)
  relay.isDown = false
  table.rows.push({ id: 'theirs', ord: 2, cells: { yours: '橙汁' }, styles: {} })
  void item.reload()
  await clock.advance(10_000)
  void editing.addRow()
  await clock.advance(1000)
  // The colleague's row has a cell and so isn't taken for the empty one that was asked for;
  // otherwise the second try could pass for done. Exactly one empty row follows it, so the failed
  // try wasn't made up for as well.
  expect(table.rows.map(({ cells }) => cells.yours)).toEqual([undefined, undefined, '橙汁', undefined])
})

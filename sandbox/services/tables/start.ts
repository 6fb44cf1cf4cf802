/*
 * Fills a world with two tables: goods that demo shares with three people, and a ride list by yuan
 * that hangs in a hiking group. The demo account and the chat titled 周末徒步 must exist before this
 * runs, because both are looked up and used without a check.
 */
import type { World } from '../../core/world.ts'
import { chatsOf } from '../messaging/Chats.ts'
import { newColumn, newRow, type Table, tablesOf } from './tables.ts'

const hour = 3_600_000

/**
 * The state is an index from 0 to 2 into the options of the select column, and an empty due text
 * means no date.
 */
type Goods = [name: string, state: number, person: string, price: number, count: number, due: string]

const goods: Goods[] = [
  ['柚子气泡水', 0, 'demo', 5.6, 240, '2026-12-20'],
  ['冷泡茉莉', 0, 'lin', 7.2, 180, '2026-12-20'],
  ['手冲挂耳', 1, 'demo', 29, 96, '2027-01-08'],
  ['盐烤巴旦木', 0, 'chen', 18, 120, ''],
  ['低糖绿豆糕', 2, 'chen', 22, 0, ''],
  ['竹纤维餐垫', 1, 'yuan', 19, 60, '2027-01-15'],
  ['大号购物袋', 0, 'lin', 6.9, 300, ''],
  ['便当冰袋', 0, 'yuan', 9.5, 150, '2026-12-28'],
]

function goodsTable(): Pick<Table, 'columns' | 'rows' | 'views'> {
  const options = ['在售', '预售', '停售'].map((label) => ({ label }))
  const columns = [
    newColumn('商品', 'text', 1),
    newColumn('状态', 'select', 2, { options }),
    newColumn('负责人', 'person', 3),
    newColumn('单价', 'number', 4),
    newColumn('数量', 'number', 5),
    newColumn('金额', 'formula', 6, { expression: '{单价} * {数量}' }),
    newColumn('到货', 'date', 7),
    newColumn('已上架', 'checkbox', 8),
  ] as const
  // Taken apart by position, so a reordered column list needs the same order here. The gap skips
  // the formula column, whose value is computed and not stored.
  const [name, state, person, price, count, , due, shown] = columns
  // Cells are keyed by the new column ids. 低糖绿豆糕 with state 2 gets the option id of 停售 and an
  // unticked last column, and its empty day leaves the date cell out.
  const rows = goods.map(([title, at, who, cost, amount, day], place) =>
    newRow(place + 1, {
      [name.id]: title,
      [state.id]: state.config.options![at]!.id,
      [person.id]: who,
      [price.id]: cost,
      [count.id]: amount,
      ...(day && { [due.id]: day }),
      [shown.id]: at === 0,
    }),
  )
  // The indexes follow the order of the goods: 3 is the row with 120 pieces and 4 the one with 0,
  // so goods inserted before them would move the highlights.
  rows[3]!.styles[count.id] = { bg: '#fdf3d8' }
  rows[4]!.styles[count.id] = { color: '#d03050', bold: true }
  return { columns: [...columns], rows, views: [{ filter: [], sort: [] }] }
}

/** What the cast has written: by the demo account, shared with it, and in one of its groups. */
export function startTables(world: World) {
  const tables = tablesOf(world)
  const now = world.clock.now()
  const demo = world.accounts.get('demo')!
  const summer = tables.add('demo', '夏季新品', goodsTable())
  summer.people.set('lin', 'editor').set('chen', 'editor').set('yuan', 'viewer')
  summer.updatedAt = now - hour

  const [who, place] = [newColumn('谁', 'person', 1), newColumn('座位', 'text', 2)]
  const cars = tables.add('yuan', '拼车', {
    columns: [who, place],
    rows: ['yuan', 'lin', 'ming'].map((name, at) => newRow(at + 1, { [who.id]: name, [place.id]: '后排' })),
    views: [],
  })
  const hike = chatsOf(world)
    .of(demo)
    .find((chat) => chat.group?.title === '周末徒步')!
  cars.groups.add(hike.id)
  cars.updatedAt = now - 28 * hour
}

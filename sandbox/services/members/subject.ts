import { accountOf, demo, type Orders, order, whose } from '../../core/order.ts'
import { count, object, optional } from '../../core/shape.ts'
import type { Subject } from '../../core/subject.ts'
import { memberEndpoints } from './endpoints.ts'
import { addMember, membersOf } from './state.ts'

const memberOrders: Orders = {
  /** Sets how many members an account may have, and adds some. */
  members: order(
    object({ ...whose, limit: optional(count), add: optional(count) }),
    ({ account, limit, add = 0 }, world) => {
      const owner = accountOf(world, account)
      const members = membersOf(owner)
      members.limit = limit ?? Math.max(members.limit, members.rows.length + add)
      for (let i = 0; i < add; i++) {
        const name = `member${members.made + 1}`
        addMember(world, owner, name, { password: `sandbox-${name}`, monthUsed: i * 7, phoneVerified: true })
      }
    },
    { 'Add 60 member accounts': { add: 60 } },
  ),
}

const firstMembers = [
  {
    name: 'hexu',
    note: '外包 何序，六月底到期',
    quotaMonthly: 3000,
    monthUsed: 1620,
    todayUsed: 0,
    phoneVerified: true,
  },
  { name: 'guran', note: '测试 顾然', quotaMonthly: 0, monthUsed: 1540, todayUsed: 64, phoneVerified: false },
  {
    name: 'xiaoman',
    note: '前端 陈小满',
    quotaMonthly: 2000,
    monthUsed: 2000,
    todayUsed: 0,
    phoneVerified: true,
  },
  {
    name: 'linmo',
    note: '设计 林陌',
    quotaMonthly: 5000,
    monthUsed: 3260.4,
    todayUsed: 118.2,
    phoneVerified: true,
  },
]

export const members: Subject = {
  endpoints: [memberEndpoints],
  orders: [memberOrders],
  start(world) {
    const owner = accountOf(world, demo.username)
    for (const { name, ...traits } of firstMembers)
      addMember(world, owner, name, { password: `sandbox-${name}`, ...traits })
    membersOf(owner).rows.at(-1)!.account.isDisabled = true
  },
}

/*
 * Gives the camp a short past by way of the same functions that file papers and approvals
 * elsewhere. Creation times count back from the world's clock, whereas the leave dates within the
 * forms are fixed. The camp must already be registered and have its approval types, since both are
 * looked up without a check.
 */
import type { World } from '../../core/world.ts'
import { approvalsOf } from './approvals/Approvals.ts'
import { publish } from './papers/announcements.ts'
import { fileReport } from './papers/reports.ts'
import { campId, organisationsIn } from './state.ts'

const hourMs = 3_600_000

/** What 林夏 finds where he works: two notices, a report, and two requests that wait for him. */
export function fillCamp(world: World) {
  const camp = organisationsIn(world).get(campId)!
  const now = world.clock.now()
  const author = 'yuan'
  publish(world, camp, {
    title: '雨季闭营到周五',
    author,
    body: '山路塌方，周五前不接新队伍。已报名的改到下周，装备先晾干。',
    createdAt: now - 5 * hourMs,
  })
  publish(world, camp, {
    title: '新帐篷到了',
    author,
    body: '六顶双人帐放在二号仓，领用前先登记。',
    createdAt: now - 50 * hourMs,
  })
  fileReport(world, camp, {
    kind: 'weekly',
    title: '第 24 周带队小结',
    author: 'ming',
    body: '带了三队共 41 人，一人扭伤脚踝，已送下山。\n下周要补两箱急救包。',
    to: ['lin'],
    createdAt: now - 20 * hourMs,
    comments: [],
  })
  const approvals = approvalsOf(world, camp)
  const leave = camp.types.find(({ name }) => name === '请假')!
  // The number is the request's age in hours, so the second was filed almost a day before the
  // first.
  for (const [hours, reason] of [
    [3, '陪家里人看病'],
    [26, '考领队证'],
  ] as const)
    approvals.file({
      type: leave,
      initiator: 'ming',
      steps: [{ approvers: ['lin'], mode: 'all' }],
      form: { kind: '事假', start: '2026-07-03T09:00', end: '2026-07-03T18:00', length: 540, reason },
      createdAt: now - hours * hourMs,
    })
}

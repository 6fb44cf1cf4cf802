/*
 * Fills one organisation with 40 announcements and 80 reports through the same publish and
 * fileReport that the endpoints use. The texts repeat from two short lists, picked by remainder,
 * and all times count back from the world's clock. Both loops run from oldest to newest because
 * those functions put each new paper in front.
 */
import type { World } from '../../../core/world.ts'
import { nextCommentId } from '../approvals/Approvals.ts'
import { publish } from './announcements.ts'
import { juniperIn } from './Papers.ts'
import { fileReport } from './reports.ts'

const hourMs = 3_600_000

const notices = [
  [
    '报销改为每周五统一打款',
    'chen',
    '从本周起，已通过的报销每周五下午统一打款。周五上午十点后通过的，顺延到下一周。',
  ],
  ['Summer hours', 'zhou', 'From July to August the studio closes at 17:00 on Fridays.'],
  [
    '夏季门店排班调整',
    'zhou',
    '下周一起，上海、苏州两店改为两班：早班 9:00–17:00，晚班 13:00–21:00。\n\n第一周如果遇到排班冲突，直接找我。',
  ],
  ['办公室周六停电四小时，请提前保存文件', 'zhou', '物业通知，本周六 13:00–17:00 停电检修。'],
] as const

const reports = [
  [
    'weekly',
    '第 24 周客户成功周报',
    'zhou',
    '本周进展：上海、苏州两家门店验收通过，杭州店续约一年。\n下周计划：整理夏季活动的客诉，周三前和产品对一次优先级。\n需要协助：苏州店想把会员日挪到周四，需要设计改一版海报。',
  ],
  [
    'daily',
    'Books closed for the month',
    'chen',
    'Done today: closed the books.\nPlan for tomorrow: audit samples.',
  ],
  [
    'free',
    '新版海报的三个方向',
    'emma',
    '附了三版草图，倾向第二版：字少、颜色和门店招牌一致，打印店也说好做。',
  ],
  ['daily', '结算页回归测试完成', 'demo', '今天完成了 42 条用例，剩 2 条和退款有关。\n明天计划跑一遍弱网。'],
] as const

/** What the cast has written for each other, enough for several pages. */
export function fillPapers(world: World) {
  const studio = juniperIn(world)
  const now = world.clock.now()
  for (let at = 40; at > 0; at--) {
    const [title, author, body] = notices[at % notices.length]!
    const notice = publish(world, studio, { title, author, body, createdAt: now - at * 19 * hourMs })
    // The last two rounds add no readers, so the two newest announcements are unread for everybody
    // but their authors.
    if (at > 2) for (const { username } of studio.people) notice.readers.add(username)
  }
  for (let at = 80; at > 0; at--) {
    const [kind, title, author, body] = reports[at % reports.length]!
    const createdAt = now - at * 9 * hourMs
    // The remainder gives zero to two comments, while the report at 4 gets 61, a minute apart: the
    // last one stands exactly an hour after the report.
    const count = at === 4 ? 61 : at % 3
    const comments = Array.from({ length: count }, (_, line) => ({
      id: String(nextCommentId()),
      author: line % 2 ? 'chen' : 'zhou',
      body: line % 2 ? 'Looks good to me.' : '海报周二给你，尺寸还是 A2 吗？',
      createdAt: createdAt + line * 60_000,
    }))
    fileReport(world, studio, {
      kind,
      title,
      author,
      body,
      to: at % 2 ? ['demo'] : ['zhou'],
      createdAt,
      comments,
    })
  }
}

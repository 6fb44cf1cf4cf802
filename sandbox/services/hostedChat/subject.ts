import { accountOf, demo, type Orders, order, whose } from '../../core/order.ts'
import { count, object, optional } from '../../core/shape.ts'
import type { Subject } from '../../core/subject.ts'
import type { World } from '../../core/world.ts'
import { hostedChatEndpoints } from './endpoints.ts'
import { hostedChatOf, messageOf, newChat, newId } from './state.ts'

const orders: Orders = {
  /** Breaks the lines on which replies come; they are written on. */
  cutReply: order(
    object(whose),
    ({ account }, world) => {
      for (const { run } of hostedChatOf(accountOf(world, account)).chats.values()) run?.cut()
    },
    { 'Cut the line of a reply': {} },
  ),

  /** Turns the next messages to a chat away: a reply is being written that nothing may follow. */
  refuseChat: order(
    object({ ...whose, times: optional(count) }),
    ({ account, times = 1 }, world) => {
      hostedChatOf(accountOf(world, account)).refusals = times
    },
    { 'Refuse the next chat message': { times: 1 } },
  ),
}

const hour = 3_600_000

/** Some talk from earlier days. */
function start(world: World) {
  const account = accountOf(world, demo.username)
  const now = world.clock.now()
  const say = (role: 'assistant' | 'user', text: string, ago: number) =>
    messageOf(role, [{ type: 'text', text }], now - ago)
  newChat(account, now - 50 * hour, '给外婆的生日祝词').messages.push(
    say('user', '帮我写两句给外婆的生日祝词，她八十岁，爱种花。', 50.1 * hour),
    say(
      'assistant',
      '外婆，您种的花年年开，愿您也年年这样精神。\n\n八十岁生日快乐，今年的第一朵月季替我们先抱抱您。',
      50 * hour,
    ),
  )
  newChat(account, now - 3 * hour, '周末两天去哪里').messages.push(
    say('user', '周末两天，从杭州出发，想看山又不想开太久的车，去哪里？', 3.1 * hour),
    say(
      'assistant',
      '可以看看这三处，车程都在两小时左右：\n\n| 地方 | 车程 | 适合 |\n| --- | --- | --- |\n| 莫干山 | 1 小时 10 分 | 竹林、骑行 |\n| 安吉 | 1 小时 20 分 | 峡谷、茶园 |\n| 天目山 | 1 小时 40 分 | 古树、徒步 |\n\n如果只住一晚，我会选**莫干山**。',
      3 * hour,
    ),
  )
  const memories = [
    ['喜欢靠窗的座位', 2],
    ['在杭州工作，周末常去爬山', 27],
    ['喝咖啡不加糖', 24 * 40],
  ] as const
  for (const [content, hours] of memories)
    hostedChatOf(account).memories.push({ id: newId('memory'), content, createdAt: now - hours * hour })
}

/** A chat with a model that runs on the relay itself. */
export const hostedChat: Subject = { endpoints: [hostedChatEndpoints], orders: [orders], start }

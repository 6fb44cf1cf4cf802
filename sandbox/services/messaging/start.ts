import { picture } from '../../computer/picture.ts'
import type { Account } from '../../core/account.ts'
import { type Name, organisation } from '../../core/cast.ts'
import type { World } from '../../core/world.ts'
import { colleaguesOf } from '../colleagues/state.ts'
import { relayFilesOf } from '../files/relayFiles.ts'
import { type Chat, chatsOf } from './Chats.ts'
import { readThrough } from './live.ts'

const minute = 60_000
const hour = 60 * minute
const day = 24 * hour

type Line = [ago: number, sender: Name, body: string]

/** What the people of the cast have said to each other before the sandbox started. */
export function startMessaging(world: World) {
  const chats = chatsOf(world)
  const account = (name: Name): Account => world.accounts.get(name)!
  const now = world.clock.now()
  const say = (chat: Chat, lines: Line[]) => {
    for (const [ago, sender, body] of lines) {
      const { seq } = chats.post(chat, { sender, body, at: now - ago })
      // All of them looked before they wrote.
      readThrough(world, chat, account(sender), seq)
    }
  }
  const demo = account('demo')

  say(chats.direct(demo, account('emma')), [
    [3 * day, 'emma', 'The new icons are in the design folder. Tell me if the battery one is too busy.'],
    [3 * day - 20 * minute, 'demo', 'They look great. The battery could lose one line.'],
    [3 * day - 25 * minute, 'emma', 'Done.'],
  ])
  say(chats.direct(demo, account('chen')), [
    [26 * hour, 'demo', 'Do you have the numbers for Friday?'],
    [25 * hour, 'chen', 'Slides are in the shared folder.'],
  ])

  const hike = chats.group(['yuan', 'demo', 'lin', 'ming'], {
    title: '周末徒步',
    announcement: '带水，带垃圾袋。下雨改到周日。',
    agents: demo.computers
      .flatMap(colleaguesOf)
      .slice(0, 1)
      .map(({ id, name, title, avatar }) => ({ colleagueId: id, name, title, avatar, owner: 'demo' })),
  })
  say(hike, [
    [2 * day, 'yuan', '周六八点断桥集合，走到宝石山'],
    [2 * day - 4 * minute, 'lin', '我带水果，谁带垃圾袋？'],
    [2 * day - 6 * minute, 'demo', '我带'],
  ])
  const hills = relayFilesOf(world).keep('宝石山.png', picture(480, 320))
  const image = {
    fileId: hills.id,
    name: hills.name,
    size: hills.bytes.length,
    image: { width: 480, height: 320 },
  }
  chats.post(hike, { sender: 'ming', type: 'file', body: JSON.stringify(image), at: now - 5 * hour })
  say(hike, [[5 * hour - minute, 'ming', '上次在山顶拍的，这周应该也是晴天']])

  const team = chats.group(['zhou', 'demo', 'chen', 'emma'], { title: '产品周会', orgId: organisation.id })
  say(team, [
    [8 * hour, 'zhou', '周五下午的周会改到三点，会议室不变。'],
    [7 * hour, 'chen', 'Fine with me.'],
  ])
  // They were there before anybody wrote.
  for (const { members } of [hike, team]) for (const member of members) member.joinedAt = now - 30 * day
  say(chats.direct(demo, account('lin')), [
    [day, 'lin', '上次那条线路你还有吗？'],
    [day - 9 * minute, 'demo', '有，晚上发你'],
    [6 * minute, 'lin', '周五的会改到三点，方便吗？'],
  ])
}

/*
 * Builds a group chat whose workbench is already full, for an account and the others it is given.
 * The group and a first post come first, then fill adds a space, results, comments and tasks in
 * that order, since comments need results to stand on. Works come about through the same calls
 * that serve real orders: discuss for mentions and assign for tasks. The bench is held from the
 * first mention of a colleague until the last task is made, and released at the end.
 */
import { picture } from '../../computer/picture.ts'
import type { Account } from '../../core/account.ts'
import type { World } from '../../core/world.ts'
import { rosterOf } from '../colleagues/state.ts'
import { relayFilesOf } from '../files/relayFiles.ts'
import { chatsOf } from '../messaging/Chats.ts'
import { tone } from '../messaging/tone.ts'
import { botsOf } from '../people/bots.ts'
import { assign } from './assign.ts'
import { attachmentsOf } from './attachments.ts'
import { commentBy } from './commentBy.ts'
import { closeWhenDone } from './completion.ts'
import { discuss } from './discussion.ts'
import { memberCalled, saverOf } from './participants.ts'
import type { Comment, GroupChat, Participant, Result, Task } from './records.ts'
import { resultContents } from './startResults.ts'
import { newId, workbenchOf } from './state.ts'
import { ask, end } from './work.ts'

const minute = 60_000
const hour = 60 * minute

/**
 * A group in which everything goes on at once: results in two spaces, tasks in every state, and two colleagues and a
 * bot that are at work until an order says otherwise.
 */
export function busyWorkbench(world: World, account: Account, others: readonly string[]): GroupChat {
  const bot = botOf(account)
  const colleagues = rosterOf(account).slice(0, 2)
  const agents = colleagues.map(({ avatar, id, name, title }) => {
    return { colleagueId: id, name, title, avatar, owner: account.name }
  })
  // The bot has to stay last, because fill finds it as the last member of the chat.
  const names = [account.name, ...others, bot.name.toLowerCase()]
  const chat = chatsOf(world).group(names, { title: '门店月报', agents }) as GroupChat
  const at = world.clock.now() - 120 * hour
  chatsOf(world).post(chat, { sender: others[0] ?? account.name, body: '月报的东西都放工作台了', at })
  fill(world, chat, account.name, others)
  return chat
}

/**
 * The account's first bot. One is made and kept in the account's list when there is none, so that
 * a later call finds it again.
 */
function botOf(account: Account) {
  const bots = botsOf(account)
  if (bots.length === 0)
    bots.push({ id: `bot-${account.name}`, name: `Wiki-${account.name}`, createdAt: Date.UTC(2026, 9, 12) })
  return bots[0]!
}

function fill(world: World, chat: GroupChat, owner: string, others: readonly string[]) {
  const bench = workbenchOf(chat)
  const now = world.clock.now()
  const me = memberCalled(world, owner)
  // With one other person, second is the same as first; with none, both are the account itself.
  const [first = me, second = first] = others.map((name) => memberCalled(world, name))
  // Both names are used as certain further down, so the roster needs at least two colleagues.
  const [mia, leo] = chat.group.agents.map(({ colleagueId: id, name }) => ({ kind: 'ai' as const, id, name }))
  const bot = memberCalled(world, chat.members.at(-1)!.username)
  const newShop = { id: newId('ws'), name: '开新店', icon: 'rocket', createdAt: now, updatedAt: now }
  bench.spaces.push(newShop)

  const makers = [me, first, mia!, second, bot]
  bench.results = resultContents(world).map((content, place): Result => {
    // The five makers take turns: place 7 gives 7 % 5 = 2, which is mia.
    const maker = makers[place % makers.length]!
    // Each result is seven hours older than the one before, which keeps the list newest first.
    // Place 7 is 49 hours and 10 minutes old, and as 7 % 4 is 3, it goes into the new space.
    const createdAt = now - 10 * minute - place * 7 * hour
    return {
      id: newId('r'),
      createdBy: saverOf(maker),
      createdName: maker.name,
      createdAt,
      workbenchId: place % 4 === 3 ? newShop.id : '',
      versions: [{ ...content, revision: 1, updatedAt: createdAt }],
      comments: [],
    }
  })
  // Relies on resultContents starting with the report, the text with an address in it and the
  // link.
  const [report, signed, link] = bench.results as [Result, Result, Result]

  const say = (card: Result | Task, author: Comment['author'], text: string, more: Partial<Spoken> = {}) => {
    // The text comes last, so that nothing in more replaces it. Viewed revision 1 fits, since the
    // results here have only that one.
    const spoken = { mentions: [], viewedRevision: 1, ...more, text }
    const comment = commentBy(world, author, spoken)
    discuss(world, chat, card, comment)
    return comment
  }
  const voice = relayFilesOf(world).keep('voice.wav', tone(3)).id
  const photo = relayFilesOf(world).keep('白板.png', picture(360, 480)).id
  const question = say(report, first, '武林为什么少了？\n\n> 武林 | 3120 | 3300')
  say(report, me, '周三下雨，下午没人', { targetId: question.id })
  say(report, second, '', { fileIds: [voice, photo] })

  bench.isHeld = true
  say(report, me, '@小满 把退款也加进去', { mentions: [mia!] })
  say(signed, me, `@${bot.name} 检查一下压缩包`, { mentions: [bot] })
  // One waits for the owner's word, the other was taken back and looks as if it did.
  say(link, first, '@小满 帮我算算租金', { mentions: [mia!] })
  say(link, second, '@Leo check the opening hours', { mentions: [leo!] })
  // The last work is the one that the comment to leo has just brought about, so no other mention
  // may come between the two lines.
  bench.works.at(-1)!.isGone = true

  const task = (text: string, assignees: Participant[] = [], by = owner, more: Partial<Task> = {}) => {
    const made: Task = {
      id: newId('wb'),
      revision: 0,
      text,
      createdAt: now - (bench.tasks.length + 1) * 3 * hour,
      done: false,
      completionId: null,
      legs: [],
      attachments: [],
      deliverables: [],
      workbenchId: '',
      comments: [],
      ...more,
    }
    bench.tasks.push(made)
    // Without assignees a task stays without legs, and nobody starts work on it.
    if (assignees.length > 0) assign(world, chat, made, by, assignees)
    return made
  }
  task('订下周的会议室')
  task('整理门店照片', [], owner, { attachments: attachmentsOf(world, [photo]) })
  task('核对三家店的退款', [leo!], owner, { expectedDeliverable: 'result' })
  const asks = task('写一封给供应商的邮件', [mia!])
  ask(world, chat, asks.legs[0]!.work!, '用中文还是英文写？')
  task('更新排班表', [mia!], first.name)
  const failed = task('抓取竞品价格', [leo!])
  end(world, chat, failed.legs[0]!.work!, 'failed')
  const shared = task('盘点库存', [me, first, leo!])
  // Legs are taken to stand in the order of the assignees, so the third is leo's.
  end(world, chat, shared.legs[2]!.work!, 'done')
  task('看三个铺位', [first], owner, { workbenchId: newShop.id })
  // None of these three has an assignee, so closeWhenDone gets them without any legs.
  for (const text of ['发五月月报', '换湖滨店的灯箱', '续签武林店的合同']) closeWhenDone(task(text))
  bench.isHeld = false
}

interface Spoken {
  fileIds: string[]
  mentions: Participant[]
  targetId: string
}

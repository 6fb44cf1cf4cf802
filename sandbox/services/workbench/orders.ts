import type { Account } from '../../core/account.ts'
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { flag, listOf, object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { chatsOf } from '../messaging/Chats.ts'
import { commentBy } from './commentBy.ts'
import { discuss } from './discussion.ts'
import { notice } from './notices.ts'
import { memberCalled, participantAt, participantsOf } from './participants.ts'
import type { GroupChat, Work } from './records.ts'
import { busyWorkbench } from './start.ts'
import { cardOf, workbenchOf } from './state.ts'
import { ask, end, isActive, isLive } from './work.ts'

/** The group that an order names, or the account's first one with colleagues in it that has something to work on. */
function groupFor(world: World, account: Account, conv?: string): GroupChat {
  const groups = chatsOf(world)
    .of(account)
    .filter((chat): chat is GroupChat => chat.group !== undefined)
  const chat = groups.find((candidate) => {
    const { results, tasks } = workbenchOf(candidate)
    return conv
      ? candidate.id === conv
      : candidate.group.agents.length > 0 && results.length + tasks.length > 0
  })
  if (chat) return chat
  throw new ShapeError(conv ? `there is no group ${conv}` : 'no group of this account has a workbench in use')
}

function workToChange(chat: GroupChat, worker: string | undefined, card: string | undefined): Work {
  const isMeant = (work: Work) =>
    (!worker || work.worker === worker) && (!card || work.cardId === card) && isActive(work)
  const works = workbenchOf(chat).works.filter(isMeant).reverse()
  const work = works.find(isLive) ?? works[0]
  if (work) return work
  throw new ShapeError('nobody is at work there')
}

export const workbenchOrders: Orders = {
  /** Puts the account into a new group in which everything goes on at once. */
  busyWorkbench: order(
    object({ ...whose, members: optional(listOf(text)) }),
    ({ account, members = ['lin', 'chen'] }, world) => {
      const others = members.map((name) => accountOf(world, name).name)
      const chat = busyWorkbench(world, accountOf(world, account), others)
      chatsOf(world).tell(chat, 'conv')
      return { conv: chat.id }
    },
    { 'A busy workbench': {} },
  ),

  /**
   * Lets a colleague or a bot ("bot:" and its id) start on the newest result or open task, or on the card that is
   * named, and stay at it; or lets whoever is at work there ask, fail or finish.
   */
  work: order(
    object({
      ...whose,
      conv: optional(text),
      card: optional(text),
      on: optional(oneOf('result', 'task')),
      worker: optional(text),
      op: oneOf('start', 'ask', 'fail', 'finish', 'cancel'),
    }),
    ({ account: name, card: named, conv, on = 'result', op, worker }, world) => {
      const account = accountOf(world, name)
      const chat = groupFor(world, account, conv)
      if (op === 'start') {
        const { results, tasks } = workbenchOf(chat)
        const card = named
          ? cardOf(chat, named)
          : on === 'task'
            ? tasks.find(({ done }) => !done)
            : results[0]
        const wanted = worker ? participantAt(worker) : participantAt(chat.group.agents[0]?.colleagueId ?? '')
        const who = participantsOf(world, chat).find(
          ({ id, kind }) => id === wanted.id && kind === wanted.kind,
        )
        if (!card || !who) throw new ShapeError('there is no such card or colleague')
        const author = memberCalled(world, account.name)
        const comment = commentBy(world, author, { text: `@${who.name} 看一下这个`, mentions: [who] })
        const bench = workbenchOf(chat)
        const { isHeld } = bench
        bench.isHeld = true
        discuss(world, chat, card, comment)
        bench.isHeld = isHeld
        return { conv: chat.id, card: card.id, work: bench.works.at(-1)!.id }
      }
      const work = workToChange(chat, worker, named)
      if (op === 'ask') ask(world, chat, work, '周六的数字也要算进去吗？')
      else end(world, chat, work, op === 'fail' ? 'failed' : op === 'finish' ? 'done' : 'cancelled')
      return { conv: chat.id, card: work.cardId, work: work.id }
    },
    {
      'A colleague starts on a result': { op: 'start', on: 'result' },
      'A colleague starts on a task': { op: 'start', on: 'task' },
      'The colleague asks': { op: 'ask' },
      'The colleague fails': { op: 'fail' },
      'The colleague finishes': { op: 'finish' },
    },
  ),

  /** Whether colleagues who start from now on stop half way until an order lets them finish. */
  holdWork: order(object({ ...whose, conv: optional(text), on: flag }), ({ account, conv, on }, world) => {
    workbenchOf(groupFor(world, accountOf(world, account), conv)).isHeld = on
  }),

  /** Tells the account of something that waits on a workbench. */
  workbenchNotice: order(
    object({
      ...whose,
      conv: optional(text),
      kind: oneOf('approval', 'mention', 'reply'),
      on: optional(oneOf('result', 'task')),
    }),
    ({ account: name, conv, kind, on }, world) => {
      const account = accountOf(world, name)
      const origin = on === 'task' && { origin: { kind: 'group-workbench-task' as const } }
      notice(world, account.name, { conv: groupFor(world, account, conv).id, kind, ...origin })
    },
    {
      'A reply about a result': { kind: 'reply' },
      'A task for the account': { kind: 'mention', on: 'task' },
    },
  ),
}

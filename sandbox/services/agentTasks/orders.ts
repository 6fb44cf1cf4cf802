/*
 * Sets AI colleagues to work on request: it starts a group task from a posted message, adds a
 * colleague to a group, or marks a private chat's last message as lost. Each handler finds the
 * account and chat in the world it is given, then changes their state. A group task begins with a
 * table of partial wishes; the chosen one is merged with the requester, trigger and reply, and
 * startTask in work.ts carries it on.
 */
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import { colleaguesOf } from '../colleagues/state.ts'
import { chatsOf } from '../messaging/Chats.ts'
import { chatNamed } from '../messaging/orders.ts'
import { loseLast } from './private.ts'
import { startTask, type Wish } from './work.ts'

/**
 * Has no questionId, because work() gives an ask a random one each time it is put.
 */
const aboutTable = {
  kind: 'question',
  question: '线上商城的退款要并进汇总表吗？',
  options: ['并进去', '单独一张表'],
  multi: false,
} as const
/**
 * In the kind "questions" this one is put only after the first has been answered through goOn.
 */
const aboutShops = {
  kind: 'question',
  question: '先看哪几家店？',
  options: ['城西店', '湖滨店', '北站店'],
  multi: true,
} as const

/**
 * What each kind adds to the wish. The keys have to match the oneOf list of agentTask: the type
 * doesn't check them, and a kind without an entry would run as plain work.
 */
const kinds: Record<string, Partial<Wish>> = {
  work: {},
  approval: { needsApproval: true },
  question: { asks: [aboutTable] },
  choices: { asks: [aboutShops] },
  questions: { asks: [aboutTable, aboutShops] },
  permission: {
    asks: [{ kind: 'permission', question: '要把汇总表发给财务吗？', options: [], multi: false }],
  },
  background: { background: true },
  failure: { fails: true },
}

export const taskOrders: Orders = {
  /** Lets somebody in a group of the account's ask an AI colleague there for help. */
  agentTask: order(
    object({
      ...whose,
      from: optional(text),
      conv: optional(text),
      colleagueId: optional(text),
      kind: oneOf(
        'work',
        'approval',
        'question',
        'choices',
        'questions',
        'permission',
        'background',
        'failure',
      ),
    }),
    ({ account: name, colleagueId, conv, from = 'yuan', kind }, world) => {
      const account = accountOf(world, name)
      // Without a conv, takes the account's first group that has at least one agent; a length of 0
      // counts as no match.
      const chat = conv
        ? chatNamed(world, account, conv)
        : chatsOf(world)
            .of(account)
            .find(({ group }) => group?.agents.length)
      // A missing chat and one without a group both end in an empty list, so the check below
      // catches them.
      const agents = chat?.group?.agents ?? []
      const agent = colleagueId ? agents.find((one) => one.colleagueId === colleagueId) : agents[0]
      // Thrown before the post, so a failed order leaves no message behind.
      if (!chat || !agent) throw new ShapeError('there is no such AI colleague in a group')
      const message = { sender: accountOf(world, from).name, body: `@${agent.name} 把本周退款汇总一下` }
      // Posted first, because the task needs the message's seq as its trigger.
      const { sender: requester, seq: triggerSeq } = chatsOf(world).post(chat, message)
      const reply = '三家店的退款都对完了。'
      // Returns while the task is still queued or awaiting; the work goes on by the world's clock.
      const task = startTask(world, chat, agent, { requester, triggerSeq, reply, ...kinds[kind] })
      return { conv: chat.id, taskId: task.taskId }
    },
    {
      'A task for a colleague': { kind: 'work' },
      'A task that needs approval': { kind: 'approval' },
      'A task with a question': { kind: 'question' },
      'A task with choices': { kind: 'choices' },
      'A task with two questions': { kind: 'questions' },
      'A task that wants a permission': { kind: 'permission' },
      'A task in the background': { kind: 'background' },
      'A task that fails': { kind: 'failure' },
    },
  ),

  /** Brings an AI colleague of the account into a group. */
  groupAgent: order(object({ ...whose, conv: text, colleagueId: text }), (given, world) => {
    const account = accountOf(world, given.account)
    const chat = chatNamed(world, account, given.conv)
    const { group } = chat
    // Looks only at the account's own computers, so somebody else's colleague isn't found.
    const colleague = account.computers.flatMap(colleaguesOf).find(({ id }) => id === given.colleagueId)
    if (!group || !colleague) throw new ShapeError('there is no such group or colleague')
    const { avatar, id, name, title } = colleague
    // homeOf later finds the colleague's computer through this owner.
    group.agents.push({ colleagueId: id, name, title, avatar, owner: account.name })
    chatsOf(world).tell(chat, 'group-agents')
  }),

  /** Lets the computer behind a private AI chat lose the last message. */
  lostTask: order(object({ ...whose, conv: text }), (given, world) => {
    loseLast(chatNamed(world, accountOf(world, given.account), given.conv), world.clock.now())
  }),
}

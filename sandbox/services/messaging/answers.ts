import type { Account } from '../../core/account.ts'
import { type Person, personOf } from '../../core/cast.ts'
import type { World } from '../../core/world.ts'
import { admit } from '../agentTasks/state.ts'
import { startTask } from '../agentTasks/work.ts'
import { isBlocked } from './blocked.ts'
import { type Chat, chatsOf, type GroupAgent, type Message } from './Chats.ts'
import { readThrough } from './live.ts'

const readingMs = 900
const typingMs = 1800

const lines = {
  zh: {
    question: ['可以，我没问题', '我看下日程，晚点告诉你', '应该行，你定时间'],
    text: ['收到，我记下了', '好呀，那就这么定', '哈哈，可以', '行，你安排'],
    file: ['收到，我看看', '拍得真好！', '先存下来，谢谢'],
  },
  en: {
    question: [
      'Works for me.',
      'Let me check my calendar and get back to you.',
      'Should be fine. You pick the time.',
    ],
    text: ['Got it, noted.', "Great, let's do that.", 'Ha, fair enough.', 'Sounds good.'],
    file: ['Got it, having a look.', 'Lovely shot!', 'Saved, thank you.'],
  },
}

/** Lets the people of the cast react to a message, unless somebody is signed in as them. */
export function letPeopleAnswer(world: World, from: Account, chat: Chat, message: Message) {
  const others = chat.members.flatMap(({ username }) => {
    const account = username === from.name ? undefined : world.accounts.get(username)
    const person = personOf(username)
    return account && person && world.relay.phonesOf(account).length === 0 ? [{ account, person }] : []
  })
  const named = others.filter(({ person }) => message.body.includes(`@${person.name}`))
  const answering = named[0] ?? (chat.kind === 'direct' || isQuestion(message) ? others[0] : undefined)
  for (const { account } of others) void read(world, chat, account, message)
  if (answering) void answer(world, chat, answering.account, answering.person, message)
  const agent = chat.group?.agents.find(({ name }) => message.body.includes(`@${name}`))
  if (agent) {
    const admission = admit(chat, agent, from.name)
    startTask(world, chat, agent, {
      requester: from.name,
      triggerSeq: message.seq,
      needsApproval: admission === 'ask',
      isRefused: admission === 'never',
      reply: agentAnswer(agent, message),
    })
  }
}

const isQuestion = ({ type, body }: Message) => type === 'text' && /[?？吗呢]\s*$/.test(body)

async function read(world: World, chat: Chat, reader: Account, { seq }: Message) {
  await world.clock.wait(readingMs)
  if (chatsOf(world).find(chat.id, reader)) readThrough(world, chat, reader, seq)
}

async function answer(world: World, chat: Chat, account: Account, person: Person, message: Message) {
  await world.clock.wait(readingMs * 1.5)
  if (isBlocked(world, chat, account)) return
  chatsOf(world).tell(chat, 'typing', { from: account.name })
  await world.clock.wait(typingMs)
  const said =
    lines[person.language][isQuestion(message) ? 'question' : message.type === 'file' ? 'file' : 'text']
  const turn = chat.messages.filter(({ sender }) => sender === account.name).length
  if (chatsOf(world).find(chat.id, account))
    chatsOf(world).post(chat, { sender: account.name, body: said[turn % said.length]! })
}

function agentAnswer({ name }: GroupAgent, { body }: Message) {
  const asked = body.replace(`@${name}`, '').trim()
  return asked
    ? `收到：**${asked.slice(0, 40)}**\n\n- 我先列一个提纲\n- 好了在群里说一声`
    : '在的，需要我做什么？'
}

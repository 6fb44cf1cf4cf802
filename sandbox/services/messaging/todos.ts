import type { Account } from '../../core/account.ts'
import { type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { anyText, count, flag, object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import { type Chat, chatsOf } from './Chats.ts'
import { chatOf } from './endpoints.ts'
import { chatNamed } from './orders.ts'

const dayMs = 86_400_000
const reminderSender = '待办助手'

interface Todo {
  id: number
  text: string
  done: boolean
  doneByName: string
  byName: string
  byAgent: boolean
  /** 0 for none. */
  dueAt: number
  firedAt: number
  repeat: '' | 'daily' | 'monthly' | 'weekly'
  remind: string[]
}

const todosOf = stateOf((_: Chat): { made: number; rows: Todo[] } => ({ made: 0, rows: [] }))

export const todoEndpoints: Endpoints = {
  'GET /app/im/todos': signedIn({ query: object({ conv: text }) }, (visit) => answer(visit, visit.query)),

  'POST /app/im/todos': signedIn(
    {
      body: object({
        conv: text,
        text,
        dueAt: count,
        repeat: oneOf('', 'daily', 'weekly', 'monthly'),
        remind: anyText,
      }),
    },
    (visit) => {
      const { conv, remind, ...fields } = visit.body
      const chat = chatOf(visit, conv)
      const names = remind ? remind.split(',') : []
      if (!fields.dueAt && (fields.repeat || names.length > 0))
        throw new ShapeError('body.repeat and body.remind need a time')
      for (const name of names) checkReminded(chat, name)
      add(visit.world, chat, visit.account, { ...fields, remind: names })
      return answer(visit, visit.body)
    },
  ),

  'POST /app/im/todos/done': signedIn({ body: object({ conv: text, id: count, done: flag }) }, (visit) => {
    const { conv, done, id } = visit.body
    const todo = todosOf(chatOf(visit, conv)).rows.find((row) => row.id === id)
    if (todo) Object.assign(todo, { done, doneByName: done ? visit.account.name : '' })
    return answer(visit, visit.body, true)
  }),

  'POST /app/im/todos/delete': signedIn({ body: object({ conv: text, id: count }) }, (visit) => {
    const todos = todosOf(chatOf(visit, visit.body.conv))
    todos.rows = todos.rows.filter(({ id }) => id !== visit.body.id)
    return answer(visit, visit.body, true)
  }),
}

export const todoOrders: Orders = {
  /** Lets somebody note down what is to be done. */
  todo: order(object({ ...whose, from: text, conv: text, text, dueAt: optional(count) }), (given, world) => {
    const from = accountOf(world, given.from)
    const { dueAt = 0, text } = given
    return add(world, chatNamed(world, from, given.conv), from, { text, dueAt, repeat: '', remind: [] })
  }),
}

function answer(visit: SignedInVisit<unknown, unknown>, { conv }: { conv: string }, isNews = false) {
  const chat = chatOf(visit, conv)
  if (isNews) chatsOf(visit.world).tell(chat, 'todo')
  return { todos: todosOf(chat).rows }
}

function checkReminded({ group, members }: Chat, name: string) {
  const isAgent = group?.agents.some(({ colleagueId }) => name === `agent:${colleagueId}`)
  if (!isAgent && !members.some(({ username }) => username === name))
    throw new ShapeError(`body.remind names ${name}, who isn't in this group`)
}

function add(
  world: World,
  chat: Chat,
  { name }: Account,
  fields: Pick<Todo, 'dueAt' | 'remind' | 'repeat' | 'text'>,
) {
  const todos = todosOf(chat)
  const todo = { id: ++todos.made, done: false, doneByName: '', byName: name, byAgent: false, firedAt: 0 }
  const added: Todo = { ...todo, ...fields }
  todos.rows.push(added)
  chatsOf(world).tell(chat, 'todo')
  remindInTime(world, chat, added)
  return { id: added.id }
}

function remindInTime(world: World, chat: Chat, todo: Todo, firstDueAt = todo.dueAt) {
  const waitMs = todo.dueAt - world.clock.now()
  if (todo.dueAt && waitMs < dayMs) void remind(world, chat, todo, waitMs, firstDueAt)
}

/** The group's helper says when it is time. */
async function remind(world: World, chat: Chat, todo: Todo, waitMs: number, firstDueAt: number) {
  await world.clock.wait(waitMs)
  if (todo.done || !todosOf(chat).rows.includes(todo)) return
  todo.firedAt = world.clock.now()
  todo.dueAt = nextDue(todo, firstDueAt)
  const mentions = todo.remind.filter((name) => !name.startsWith('agent:'))
  const body = `⏰ ${todo.text}${mentions.map((name) => ` @${name}`).join('')}`
  chatsOf(world).post(chat, { sender: reminderSender, bot: 'todo', body, mentions })
  chatsOf(world).tell(chat, 'todo')
  remindInTime(world, chat, todo, firstDueAt)
}

/** When it is time again; 0 for what is to be done once. What began on a 31st comes on the last day of shorter months. */
export function nextDue({ dueAt, repeat }: Pick<Todo, 'dueAt' | 'repeat'>, firstDueAt: number) {
  const next = new Date(dueAt)
  if (!repeat) return 0
  if (repeat === 'monthly') {
    const lastDay = new Date(next.getFullYear(), next.getMonth() + 2, 0).getDate()
    next.setMonth(next.getMonth() + 1, Math.min(new Date(firstDueAt).getDate(), lastDay))
  } else next.setDate(next.getDate() + (repeat === 'daily' ? 1 : 7))
  return next.getTime()
}

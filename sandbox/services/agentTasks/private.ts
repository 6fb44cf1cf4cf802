/*
 * Reports what goes on in private AI chats and settles messages that got lost there. Every action
 * has two endpoints, one naming the chat by colleagueId and one by host, and both lead to the same
 * handler. The rows kept for a chat tie them together: loseLast adds one, activity shows them,
 * withdraw marks one and dismiss takes it away.
 */
import { randomUUID } from 'node:crypto'
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { object, oneOf, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import { type Chat, chatsOf } from '../messaging/Chats.ts'
import { privateRuntime } from './runtime.ts'

interface Lost {
  id: string
  at: number
  /**
   * Holds one seq, or none if the chat was empty.
   */
  seqs: number[]
  /**
   * Absent until withdraw sets it; activity offers a withdrawal only as long as it is absent.
   */
  queueWithdrawal?: 'requested'
}

/** Messages of a private chat of which nobody knows what the computer has done with them. */
const lostOf = stateOf((_: Chat): { rows: Lost[] } => ({ rows: [] }))

const version = { activityVersion: oneOf('3') }
const byColleague = { colleagueId: text }
const byHost = { host: text }
const withdrawal = { id: text }
const dismissal = { id: text, action: oneOf('dismiss') }

export const privateActivityEndpoints: Endpoints = {
  'GET /app/im/colleague-private/activity': signedIn(
    { query: object({ ...version, ...byColleague }) },
    (visit) => activity(visit, visit.query),
  ),
  'GET /app/im/assistant-private/activity': signedIn({ query: object({ ...version, ...byHost }) }, (visit) =>
    activity(visit, visit.query),
  ),
  'POST /app/im/colleague-private/queue-withdraw-request': signedIn(
    { body: object({ ...withdrawal, ...byColleague }) },
    (visit) => withdraw(visit, visit.body),
  ),
  'POST /app/im/assistant-private/queue-withdraw-request': signedIn(
    { body: object({ ...withdrawal, ...byHost }) },
    (visit) => withdraw(visit, visit.body),
  ),
  'POST /app/im/colleague-private/resolve': signedIn(
    { body: object({ ...dismissal, ...byColleague }) },
    (visit) => dismiss(visit, visit.body),
  ),
  'POST /app/im/assistant-private/resolve': signedIn({ body: object({ ...dismissal, ...byHost }) }, (visit) =>
    dismiss(visit, visit.body),
  ),
}

/**
 * The endpoints fill in exactly one of the two.
 */
interface Partner {
  colleagueId?: string
  host?: string
}

type Visit = SignedInVisit<unknown, unknown>

/**
 * Compares both fields, so the one that wasn't given has to be undefined in the chat too: a
 * colleagueId alone doesn't match an assistant that also has a host.
 */
function chatWith({ account, say, world }: Pick<Visit, 'account' | 'say' | 'world'>, partner: Partner): Chat {
  const found = chatsOf(world)
    .of(account)
    .find(
      ({ assistant }) =>
        assistant && assistant.colleagueId === partner.colleagueId && assistant.host === partner.host,
    )
  if (!found) throw new Decline(404, say('会话不存在', 'No such conversation'), 'conversation_unknown')
  return found
}

function activity(visit: Visit, partner: Partner) {
  const chat = chatWith(visit, partner)
  const runtime = privateRuntime(chat, visit.world.clock.now())
  const { rows } = lostOf(chat)
  // A last message from a person, 4 s old, gives active 1; from 10 s on it gives 0. Lost rows
  // count as unknown either way.
  return {
    counts: {
      pending: 0,
      active: Number(runtime.inProgress),
      completed: 0,
      unknown: rows.length,
      waiting: 0,
    },
    unknownTasks: rows.map((row) => ({
      ...row,
      canResolve: true,
      resolution: 'dismiss_only',
      canRequestQueueWithdrawal: !row.queueWithdrawal,
      queueWithdrawalHostCapable: true,
    })),
    waitingTasks: [],
    steps: [],
    runtime,
  }
}

/**
 * Takes the id out, so that the rest names the chat. Returns the holder as well as the row,
 * because dismiss replaces the holder's rows.
 */
function lostTask(visit: Visit, { id, ...partner }: Partner & { id: string }) {
  const lost = lostOf(chatWith(visit, partner))
  const task = lost.rows.find((row) => row.id === id)
  if (!task) throw new Decline(404, visit.say('没有这一单', 'No such task'))
  return { lost, task }
}

function withdraw(visit: Visit, body: Partner & { id: string }) {
  // The row stays in the list, and asking again changes nothing more.
  lostTask(visit, body).task.queueWithdrawal = 'requested'
  return { executionState: 'unknown', status: 'requested' }
}

/**
 * The body's shape admits only "dismiss", so the action needs no look here.
 */
function dismiss(visit: Visit, { action: _, ...body }: Partner & { action: string; id: string }) {
  const { lost, task } = lostTask(visit, body)
  lost.rows = lost.rows.filter((row) => row !== task)
  return { executionState: 'unknown', resolution: 'dismissed' }
}

/** Lets the last message of a private chat get lost on its way through the computer. */
export function loseLast(chat: Chat, at: number) {
  // For an empty chat this gives an empty list, and a row is still added. The message itself stays
  // in the chat.
  const seqs = chat.messages.slice(-1).map(({ seq }) => seq)
  lostOf(chat).rows.push({ id: randomUUID(), at, seqs })
}

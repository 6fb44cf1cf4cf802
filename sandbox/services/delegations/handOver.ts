/*
 * Passes a task from one session to a colleague's session and brings the answer back. handOver
 * records the delegation and returns at once, while carryOut goes on in the background: it waits
 * until the colleague is free, runs a turn there, reports each step and delivers the receipt to
 * the session that asked.
 */
import { randomUUID } from 'node:crypto'
import type { Assistant } from '../../assistant/assistant.ts'
import { delegationReceipt, delegation as letter } from '../../assistant/history/markers.ts'
import type { SessionMessage } from '../../assistant/messages.ts'
import type { Session } from '../../assistant/session.ts'
import type { Colleague } from '../colleagues/state.ts'
import { addDelegation, type Delegation, report } from './state.ts'

const onTheWayMs = 2000

/**
 * Joins the text parts of the newest assistant message, skipping other parts; undefined if there
 * is no such message.
 */
const lastWordsOf = ({ messages }: Session) =>
  messages
    .findLast(({ role }) => role === 'assistant')
    ?.content.flatMap((part) => (part.type === 'text' ? [part.text] : []))
    .join('\n')

/** Puts a text where a user's message would be: into the running turn, or at the start of a new one. */
export function deliver(assistant: Assistant, session: Session, text: string) {
  const message = { id: randomUUID(), text, images: [] }
  if (!session.run) return assistant.start(session, assistant.messageOf(message))
  session.queue.add(message)
  assistant.queueChanged(session)
  return undefined
}

/** Gives a colleague on the same computer a task; they work on it by themselves and send a receipt. */
export function handOver(assistant: Assistant, from: Session, colleague: Colleague, task: string) {
  const to = assistant.find(colleague.sessionId)
  if (!to) throw new Error(`${colleague.name} has no conversation`)
  // Taken at the moment of asking and used only for the answer to the caller; carryOut looks at
  // the run again after its wait.
  const isBusy = to.run !== undefined
  const { device, account } = assistant.computer
  const delegation = addDelegation(account, {
    fromHostId: device,
    fromSessionId: from.id,
    fromWorld: from.world,
    fromLabel: from.title || '助理',
    colleagueId: colleague.id,
    colleagueName: colleague.name,
    colleagueTitle: colleague.title,
    toHostId: device,
    toSessionId: to.id,
    task,
  })
  void carryOut(assistant, { from, to, delegation })
  return { delegation, delivery: isBusy ? 'queued-busy' : 'started' }
}

interface Errand {
  from: Session
  to: Session
  delegation: Delegation
}

async function carryOut(assistant: Assistant, { from, to, delegation }: Errand) {
  await assistant.computer.clock.wait(onTheWayMs)
  // A loop rather than a single wait, because another turn may have begun by the time this one's
  // end is noticed.
  while (to.run) await to.run.ended
  const message: SessionMessage = {
    id: randomUUID(),
    role: 'user',
    content: [{ type: 'text', text: letter(delegation.id, delegation.fromLabel, delegation.task) }],
    createdAt: assistant.computer.clock.now(),
  }
  report(delegation, { status: 'running' })
  await assistant.start(to, message).ended
  // The outcome is looked up on the very message that opened the turn. If the message or its
  // outcome is missing, the turn counts as not stopped.
  const isStopped = to.messages.find(({ id }) => id === message.id)?.runOutcome?.aborted === true
  const note = lastWordsOf(to)
  // A stopped turn ends here: it counts no receipt, and nothing is delivered to the session that
  // asked.
  if (isStopped) return report(delegation, { status: 'failed', outcome: 'interrupted' })
  report(delegation, { status: 'done', outcome: 'done', note, receipts: 1 })
  deliver(assistant, from, delegationReceipt(`${delegation.colleagueName}：${note}`))
}

/*
 * Checks that a message appears once, be it in the transcript, in the run, on the phone or in the
 * computer's queue, and when a held queue is worth a notice. The fixtures overlap on purpose: the
 * same ids turn up in several sources.
 */
import { expect, test } from 'vitest'
import { emptyOutputFinalText } from '#shared/transcript/emptyOutput.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { HostQueueItem, PendingUserMessage } from '../model.ts'
import { queueHold, shownIds, unshown } from './waiting.ts'

const messages = [{ id: 'in-transcript' }] as SessionMessage[]
const live = { blocks: [{ kind: 'user' as const, id: 'in-run', text: '', unread: true }] }
const shown = shownIds({ messages, live })
/**
 * Only `unheard` and `rewritten, alone` may remain of these. The others are shown, begun or queued
 * already, or replace a message that is still shown.
 */
const pending = [
  ...['in-transcript', 'in-run', 'on-its-way', 'offered', 'unheard'].map((id) => ({ id })),
  { id: 'rewritten', replaces: 'in-transcript' },
  { id: 'rewritten, alone', replaces: 'gone' },
] as PendingUserMessage[]
/**
 * The letter's text is an envelope from a colleague, so it counts as waiting although it has a
 * `deliveryWorld`.
 */
const queued = [
  { id: 'in-run', text: '' },
  { id: 'offered', text: '', deliveryWorld: 'code' },
  { id: 'elsewhere', text: '', deliveryWorld: 'code' },
  { id: 'letter', text: '【同事消息 · 来自 小张】peer:a · hop 401\n在吗', deliveryWorld: 'code' },
  { id: 'queued', text: '' },
] as HostQueueItem[]

const begun = ['in-transcript', 'on-its-way', 'begun'].map((id) => ({ id })) as HostQueueItem[]

test('messages that wait stand in the computer’s order on every device', () => {
  const ids = (sent: readonly PendingUserMessage[]) =>
    unshown(sent, { items: queued, begun }, shown, false).queued.map(({ id }) => id)
  // What the phone has sent must not influence the queue's order.
  expect(ids(pending)).toEqual(ids([]))
})

test.each([
  [
    'while a turn runs, it has what was offered',
    false,
    ['unheard', 'rewritten, alone'],
    ['on-its-way!', 'begun!', 'offered!', 'elsewhere!', 'letter', 'queued'],
  ],
  [
    'after a stop all of it waits',
    true,
    ['unheard', 'rewritten, alone'],
    ['on-its-way!', 'begun!', 'offered', 'elsewhere', 'letter', 'queued'],
  ],
])('each message shows once: %s', (_, isHeld, sent, waiting) => {
  const rows = unshown(pending, { items: queued, begun }, shown, isHeld)
  expect(rows.pending.map(({ id }) => id)).toEqual(sent)
  // An exclamation mark stands for delivered. Begun messages keep it after a stop, offered ones
  // lose it.
  expect(rows.queued.map(({ id, isDelivered }) => (isDelivered ? `${id}!` : id))).toEqual(waiting)
})

const paused = { drainPaused: true, drainVersion: 1, heldByStop: false }
const exhausted = emptyOutputFinalText('empty')
const retry = {
  role: 'assistant',
  continuationRetry: 'upstream-empty-response',
  noOutputReason: 'empty',
} as SessionMessage
const idle = { running: false, localHeld: false, localCount: 0, hostCount: 0 }

// An empty object still means held, only without details; `undefined` means no hold. In the last
// case the reason is left out because the last message gives it.
test.each([
  ['nothing waits', {}, undefined],
  ['the user held a message on the phone', { localHeld: true, localCount: 1 }, {}],
  ['a hold without a message is none', { localHeld: true }, undefined],
  [
    'the computer holds its queue',
    { host: { ...paused, heldWakes: 2, pauseReason: '断线' } },
    { heldWakes: 2, reason: '断线' },
  ],
  ['while it works nothing is held', { running: true, host: paused }, undefined],
  ['a run went wrong', { runNotice: '电脑没有回应' }, {}],
  [
    'the last message says why already',
    { host: { ...paused, pauseReason: exhausted }, lastMessage: retry },
    undefined,
  ],
  [
    'but not that others wait',
    { host: { ...paused, pauseReason: exhausted }, lastMessage: retry, hostCount: 1 },
    {},
  ],
])('%s', (_, state, expected) => expect(queueHold({ ...idle, ...state })).toEqual(expected))

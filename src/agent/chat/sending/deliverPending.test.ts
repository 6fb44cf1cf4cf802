/*
 * Runs deliverPendingMessage through a ConversationBinding to a test computer with scripted
 * answers, and checks how the message stands afterwards. The first table holds outcomes that
 * settle the message, the second failures that leave it for another attempt, and the last what an
 * old computer can't take. An old computer is one where agent.deliverUserMessage fails as an
 * unknown method, which turns delivery to agent.insert.
 */
import { expect, test } from 'vitest'
import { HostReplyError } from '#relay/errors.ts'
import { ConversationBinding } from '../ConversationBinding.ts'
import type { PendingUserMessage } from '../model.ts'
import { TestPhone } from '../testComputer.ts'
import { deliverPendingMessage } from './deliverPending.ts'

const entry: PendingUserMessage = { id: 'p1', text: 'hello', state: 'unknown' }
const image = { type: 'image', mediaType: 'image/png', dataBase64: 'AAAA' } as const
const refuse = (text: string) => () => {
  throw new Error(text)
}
/**
 * An answer of the host itself: it rejects the message with this text as the reason, unless the
 * text says that the session is being deleted.
 */
const hostRefuses = (text: string) => () => {
  throw new HostReplyError(text)
}
const unknownMethod = refuse('Unknown method: agent.deliverUserMessage')

type Answers = Record<string, () => unknown>

// The last column names only what changes, so {} means that the message comes back as it was.
// Rejected and legacy messages return before anything is sent.
test.each<[string, Partial<PendingUserMessage>, Answers, Partial<PendingUserMessage>]>([
  ['is taken into the turn', {}, {}, { state: 'sent' }],
  [
    'is queued',
    {},
    { 'agent.deliverUserMessage': () => ({ id: 'p1', state: 'queued', offered: false }) },
    { state: 'queued' },
  ],
  [
    'is refused',
    {},
    { 'agent.deliverUserMessage': hostRefuses('too long') },
    { state: 'rejected', reason: 'too long' },
  ],
  ['was refused before', { state: 'rejected' }, {}, { state: 'rejected' }],
  ['an old computer has', { state: 'sent', legacy: true }, {}, {}],
  [
    'reaches an old computer',
    {},
    { 'agent.deliverUserMessage': unknownMethod, 'agent.insert': () => ({ inserted: true }) },
    { state: 'sent', legacy: true },
  ],
  [
    'reaches a very old computer',
    {},
    { 'agent.deliverUserMessage': unknownMethod, 'agent.insert': refuse('Unknown method') },
    { state: 'rejected', legacy: true },
  ],
  [
    'brings a picture to an old computer',
    { images: [image] },
    { 'agent.deliverUserMessage': unknownMethod },
    { state: 'rejected' },
  ],
])('a message that %s', async (_, fields, answers, expected) => {
  const { computer, storage } = new TestPhone()
  Object.assign(computer.answers, answers)
  const binding = new ConversationBinding(computer.ctl, { id: 's1', host: 'pc' }, storage)
  // No isResting is given and its default says false, so a rejected insert stays 'rejected' here.
  // toEqual passes over the runId that delivery sets to undefined.
  expect(await deliverPendingMessage(binding, { ...entry, ...fields })).toEqual({
    ...entry,
    ...fields,
    ...expected,
  })
})

test.each<[string, Answers]>([
  ['that doesn’t answer', { 'agent.deliverUserMessage': refuse('电脑端无响应（可能离线）') }],
  ['whose session is being deleted', { 'agent.deliverUserMessage': hostRefuses('会话正在删除') }],
])('a message to a computer %s is tried again later', async (_, answers) => {
  const { computer, storage } = new TestPhone()
  Object.assign(computer.answers, answers)
  const binding = new ConversationBinding(computer.ctl, { id: 's1', host: 'pc' }, storage)
  // The plain entry is expected to stay untouched: a bare 'not now' carries no new state to store.
  expect(await deliverPendingMessage(binding, entry)).toBe('not now')
})

test.each([
  ['doesn’t insert', {}, () => ({ inserted: false })],
  ['can’t insert', {}, unknownMethod],
  ['takes pictures of', { images: [image] }, unknownMethod],
])('what an old computer %s while nothing runs begins a turn', async (_, fields, insert) => {
  const { computer, storage } = new TestPhone()
  Object.assign(computer.answers, { 'agent.deliverUserMessage': unknownMethod, 'agent.insert': insert })
  const binding = new ConversationBinding(computer.ctl, { id: 's1', host: 'pc' }, storage)
  // The same message goes out twice. At rest its rejection becomes 'needs a turn'; otherwise it
  // stands. With a picture, agent.insert isn't even called.
  const bring = (isResting: boolean) =>
    deliverPendingMessage(binding, { ...entry, ...fields }, { isResting: async () => isResting })
  expect(await bring(true)).toBe('needs a turn')
  expect(await bring(false)).toMatchObject({ state: 'rejected' })
})

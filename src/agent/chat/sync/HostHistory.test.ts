/*
 * Checks how HostHistory.holds finds out what became of a message whose delivery is in doubt. Each
 * case changes a simulated computer, asks through a real HostHistory and compares the answer: a
 * place with an id, false when the message surely never came, or undefined when nobody can tell.
 * The messages of one case go through the same HostHistory in turn, so what it remembers of an
 * earlier one affects the next.
 */
import { expect, test } from 'vitest'
import { HostReplyError, RelayLinkError } from '#relay/errors.ts'
import type { PendingUserMessage } from '../model.ts'
import { said, type TestComputer, TestPhone } from '../testComputer.ts'
import { HostHistory } from './HostHistory.ts'

/**
 * The text equals that of m0, which stands before m1. As the message left after m1, m0 must not be
 * taken for it, and a computer at rest yields false.
 */
const sent: PendingUserMessage = {
  id: 'p1',
  text: 'ok',
  runId: 'r1',
  state: 'unknown',
  after: 'm1',
  at: 1000,
}
const throwing = (error: Error) => () => {
  throw error
}

/** Asks a computer that has answered an equal message before this one left. */
async function ask(prepare: (computer: TestComputer) => unknown, ...messages: PendingUserMessage[]) {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(said('m0', 'ok'), said('m1', 'Done', 'assistant'))
  const { binding, transcript } = phone.create()
  prepare(computer)
  // Without deltas the history is read as whole windows, so no cursor plays a part.
  const history = new HostHistory({ binding, transcript, takesDeltas: async () => false, clock })
  const found: unknown[] = []
  for (const message of messages.length > 0 ? messages : [sent]) {
    const holds = history.holds(message)
    // An idle computer is asked for its status again after 800 ms on this clock, so awaiting the
    // answer before moving the clock would never end.
    await clock.advance(5000)
    found.push(await holds)
  }
  return found
}

test.each<[string, (computer: TestComputer) => unknown, unknown]>([
  ['rests and has nothing of it', () => {}, false],
  ['works on its run', (computer) => Object.assign(computer, { runId: 'r1' }), { in: 'turn', id: 'p1' }],
  ['works on something else', (computer) => Object.assign(computer, { runId: 'r2' }), false],
  [
    'works on something that it doesn’t name',
    ({ answers }) => Object.assign(answers, { 'agent.status': () => ({ inProgress: true }) }),
    undefined,
  ],
  [
    'has it under an id of its own',
    (computer) => computer.write(said('own', 'ok')),
    { in: 'history', id: 'own' },
  ],
  [
    'has it further back than a page',
    (computer) =>
      computer.write(
        said('own', 'ok'),
        ...Array.from({ length: 200 }, (_, at) => said(`a${at}`, 'more', 'assistant')),
      ),
    { in: 'history', id: 'own' },
  ],
  [
    'lets it wait under an id of its own',
    ({ answers }) => Object.assign(answers, { 'queue.list': () => [{ id: 'own', text: 'ok' }] }),
    { in: 'queue', id: 'own' },
  ],
  [
    'can’t say what waits',
    ({ answers }) => Object.assign(answers, { 'queue.list': throwing(new HostReplyError('busy')) }),
    undefined,
  ],
  [
    'doesn’t know such a question',
    ({ answers }) => Object.assign(answers, { 'queue.list': throwing(new HostReplyError('Unknown method')) }),
    false,
  ],
  [
    'can’t be reached',
    ({ answers }) => Object.assign(answers, { 'agent.status': throwing(new RelayLinkError('off')) }),
    undefined,
  ],
])('asks after a message at a computer that %s', async (_, prepare, found) => {
  expect(await ask(prepare)).toEqual([found])
})

test.each<[string, Partial<PendingUserMessage>]>([
  ['waited there for its turn', { state: 'queued' }],
  ['was put into a turn in the old way', { runId: undefined, legacy: true }],
])('what the computer works on may be a message that %s', async (_, about) => {
  // Run r2 isn't the message's own, which alone would give false, as in the table above. A queued
  // or legacy message may still be part of it, so the answer stays open.
  const prepare = (computer: TestComputer) => {
    computer.runId = 'r2'
    // For a message without a runId, any other delivery answer than "inserted" or "queued" would
    // end the search with false before the run is looked at.
    computer.answers['agent.deliveryStatus'] = throwing(new HostReplyError('Unknown method'))
  }
  expect(await ask(prepare, { ...sent, ...about })).toEqual([undefined])
})

test('one stored message doesn’t stand for two that say the same', async () => {
  const again = { ...sent, id: 'p2', runId: 'r2' }
  // The third question repeats the first: p1 keeps its claim on "own", while p2 finds nothing
  // left.
  const found = await ask((computer) => computer.write(said('own', 'ok')), sent, again, sent)
  expect(found).toEqual([{ in: 'history', id: 'own' }, false, { in: 'history', id: 'own' }])
})

test('a message is known though the computer has hidden the password in it', async () => {
  const text = 'Mail: lin@example.com\n\n授权码  abcd efgh ijkl mnop'
  const stored = 'Mail: lin@example.com\n\n授权码  [mail-credential:1]'
  const found = await ask((computer) => computer.write(said('own', stored)), { ...sent, text })
  expect(found).toEqual([{ in: 'history', id: 'own' }])
})

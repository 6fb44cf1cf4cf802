/*
 * Checks which voice messages in a group count as unanswered, who may wake a colleague, and when a
 * hint follows from both. Most candidate cases use the same group, in which ann is the user and
 * owns mia while bob owns leo, and change only the messages.
 */
import { describe, expect, test } from 'vitest'
import {
  type AgentCard,
  type GroupMessage,
  isVoiceFileBody,
  memberMayWakeAgent,
  ownedColleagues,
  unwokenVoiceHints,
  voiceWakeCandidates,
} from './voiceWakeHints.ts'

/**
 * The owner is written "Ann" and the user "ann", so the cases also cover accounts that differ in
 * case.
 */
const mia = { colleagueId: 'mia', name: 'Mia', owner: 'Ann' }
const voice = (seq: number, sender: string, others: Partial<GroupMessage> = {}): GroupMessage => ({
  seq,
  sender,
  type: 'file',
  body: '{"fileId":"f","voice":true}',
  ...others,
})

const group = {
  me: 'ann',
  members: [{ username: 'ann' }, { username: 'Bob' }, { username: 'cid' }, { username: 'bot', kind: 'bot' }],
  agents: [mia, { colleagueId: 'leo', name: 'Leo', owner: 'bob' }],
  personalOnlyAgentIds: [],
  agentLive: [],
}

test('the user owns each colleague once, and no specialist or bot', () => {
  const agents = [mia, mia, { ...mia, colleagueId: 'hr' }, { ...mia, colleagueId: 'bot:x' }, group.agents[1]!]
  // The second mia is a repeat, hr is listed as personal only, bot:x is shut out by its prefix,
  // and leo belongs to bob.
  expect(ownedColleagues({ me: ' ANN ', agents, personalOnlyAgentIds: ['hr'] })).toEqual([mia])
  // A missing user and a missing owner must not pass for the same account.
  expect(
    ownedColleagues({ me: undefined, agents: [{ colleagueId: 'x' }], personalOnlyAgentIds: [] }),
  ).toEqual([])
})

describe('voice messages that nobody answered', () => {
  // The numbers are the places of the messages that remain. They aren't sorted: bob enters the map
  // first and keeps that position when his message 3 replaces 1, which gives 3, 2.
  test.each<[string, GroupMessage[], number[]]>([
    ['the newest of each member', [voice(1, 'bob'), voice(2, 'cid'), voice(3, 'BOB')], [3, 2]],
    ['none before an answer of the colleague', [voice(1, 'bob'), { seq: 2, agent: true, sender: 'Mia' }], []],
    ['also after another colleague spoke', [voice(1, 'bob'), { seq: 2, agentId: 'leo' }], [1]],
    ['none of the user, a bot or a stranger', [voice(1, 'ann'), voice(2, 'bot'), voice(3, 'eve')], []],
    ['none that the server lacks', [voice(1, 'bob', { local: true })], []],
    [
      'none that speaks to a colleague',
      [{ seq: 1, agentId: 'leo' }, voice(2, 'bob', { quote: { seq: 1 } })],
      [],
    ],
    [
      'none that quotes a colleague from before',
      [voice(2, 'bob', { quote: { seq: 1, sender: 'agent:leo' } })],
      [],
    ],
    ['one that quotes a person', [{ seq: 1, sender: 'cid' }, voice(2, 'bob', { quote: { seq: 1 } })], [2]],
    ['no text', [{ seq: 1, sender: 'bob', type: 'text', body: 'hi' }], []],
  ])('%s', (_, messages, seqs) => {
    expect(voiceWakeCandidates({ ...group, messages }).map(({ seq }) => seq)).toEqual(seqs)
  })

  test('none that a colleague works on', () => {
    // This entry has no colleague id, so it is matched by the name.
    const agentLive = [{ triggerSeq: 1, name: 'Mia' }]
    expect(voiceWakeCandidates({ ...group, agentLive, messages: [voice(1, 'bob')] })).toEqual([])
  })
})

// Only a body that begins with the brace is parsed, and the mark has to be the boolean true, not
// the word.
test.each([
  [' {"fileId":"f","voice":true}', false],
  ['{"fileId":"f","voice":"true"}', false],
  ['{"fileId":"","voice":true}', false],
  ['{', false],
  ['{"fileId":"f","voice":true}', true],
])('%s is a voice message: %s', (body, is) => expect(isVoiceFileBody(body)).toBe(is))

// The sender's own entry goes before the default, so a quota of 0 shuts bob out although the
// default is "always". An entry marked as an agent isn't his, and then the default decides.
test.each<[AgentCard, boolean]>([
  [{ members: [{ username: 'BOB', policy: 'always' }] }, true],
  [{ members: [{ username: 'bob', policy: 'quota', quota: 0 }], defaultPolicy: 'always' }, false],
  [{ members: [{ username: 'bob', policy: 'quota', quota: 1 }] }, true],
  [{ members: [{ username: 'bob', agent: true, policy: 'always' }], defaultPolicy: 'ask' }, false],
  [{ defaultPolicy: 'always' }, true],
])('with the card %j bob may wake the colleague: %s', (card, may) =>
  expect(memberMayWakeAgent(card, 'bob')).toBe(may),
)

test('a hint comes when every card is there and none lets the sender in', () => {
  const hints = (cards: Record<string, AgentCard>, ownedAgents = [mia, { ...mia, colleagueId: 'zoe' }]) =>
    unwokenVoiceHints({
      ownedAgents,
      candidates: [voice(3, 'bob')],
      cardsByColleagueId: new Map(Object.entries(cards)),
    }).get(3)
  const closed = { mine: true, defaultPolicy: 'ask' }
  // The card of zoe isn't there yet, so nothing is decided.
  expect(hints({ mia: closed })).toBeUndefined()
  // One colleague that lets bob in is enough to need no hint.
  expect(hints({ mia: closed, zoe: { mine: true, defaultPolicy: 'always' } })).toBeUndefined()
  expect(hints({ mia: closed, zoe: closed })).toEqual({ seq: 3, sender: 'bob', ownedCount: 2 })
  // The colleague is named only when the user owns a single one.
  expect(hints({ mia: closed }, [mia])?.singleAgent).toMatchObject({ colleagueId: 'mia', name: 'Mia' })
  expect(hints({}, [])).toBeUndefined()
})

/*
 * Pins down how the writer of a message is told from its own fields, its account and the chat
 * around it, and how a computer's id is read back out of an assistant's id.
 */
import { expect, test } from 'vitest'
import { hostOfAssistant, writingAgent } from './agentIds.ts'

const assistantChat = { assistantHostId: 'desk' }

// The helper's account would pass for a colleague, but a set bot field ends the search first. The
// user's row has the same chat as the assistant's, so the chat alone makes nobody an AI.
test.each([
  ['a person', { sender: 'lin' }, undefined, undefined],
  ['the helper of a group', { sender: 'agent:x', agent: true, bot: 'todo' }, undefined, undefined],
  ['a colleague', { sender: 'agent:mia', agent: true, agentId: 'mia' }, undefined, 'mia'],
  ['a colleague by the account alone', { sender: 'agent:mia' }, undefined, 'mia'],
  ['an assistant by the account alone', { sender: 'agent:assistant:desk' }, undefined, 'assistant:desk'],
  ['an assistant in its own chat', { sender: '助理', agent: true }, assistantChat, 'assistant:desk'],
  ['a colleague in its own chat', { sender: 'Mia', agent: true }, { colleagueId: 'mia' }, 'mia'],
  ['the user there', { sender: 'ann' }, assistantChat, undefined],
])('a message is by %s', (_, message, chat, agent) => expect(writingAgent(message, chat)).toBe(agent))

test('the id of an assistant says whose it is', () =>
  expect([hostOfAssistant('assistant:desk'), hostOfAssistant('mia')]).toEqual(['desk', undefined]))

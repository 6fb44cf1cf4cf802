import { expect, test } from 'vitest'
import type { LiveRunBlock } from '#shared/transcript/liveRun.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { waitingInput } from './waitingInput.ts'

const use = (id: string, name: string, path = id) => ({
  type: 'tool_use' as const,
  id,
  name,
  input: { path },
})
const result = (toolUseId: string) => ({ type: 'tool_result' as const, toolUseId, content: '' })
const said = (...content: SessionMessage['content']): SessionMessage => ({
  id: 'm',
  role: 'assistant',
  content,
})
const live = (id: string, name: string, more: object = {}): LiveRunBlock => ({
  kind: 'tool',
  tool: { id, name, input: { path: id }, ...more },
})

test.each<[string, string | undefined, SessionMessage[], LiveRunBlock[], string | undefined]>([
  ['the call that runs', 'write', [], [live('a', 'write', { done: true }), live('b', 'write')], 'b'],
  ['the same call, once stored', 'write', [said(use('b', 'write'))], [live('b', 'write')], 'b'],
  [
    'a call that only the history has',
    'write',
    [said(use('a', 'write')), said(result('a'), use('b', 'write'))],
    [],
    'b',
  ],
  ['one of another tool beside it', 'write', [said(use('a', 'read'), use('b', 'write'))], [], 'b'],
  ['the only call for a request without any name', undefined, [], [live('b', 'write')], 'b'],
  ['one of two', 'write', [], [live('a', 'write'), live('b', 'write')], undefined],
  [
    'a call that was broken off long ago',
    'write',
    [said(use('a', 'write')), said(use('b', 'read'))],
    [],
    undefined,
  ],
  [
    'what the user asks for now, not what an earlier run left unfinished',
    'write',
    [said(use('a', 'write')), { ...said(), role: 'user' }],
    [live('b', 'write')],
    'b',
  ],
  [
    'a call of this run that nobody knows yet',
    'write',
    [said(use('a', 'write')), { ...said(), role: 'user' }],
    [],
    undefined,
  ],
  ['arguments that are still being written', 'write', [], [live('b', 'write', { input: {} })], undefined],
])('a request for leave may mean %s', (_, toolName, messages, blocks, path) => {
  const given = waitingInput(toolName, messages, blocks)
  expect(given && JSON.parse(given)).toEqual(path && { path })
})

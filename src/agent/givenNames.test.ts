/*
 * Checks that six readers of outside data strip invisible direction controls from names and
 * titles.
 */
import { expect, test } from 'vitest'
import { readClaudeSession } from './claude/claudeSession.ts'
import { normalizeDelegation } from './delegations/delegation.ts'
import { parseTopChatSession, parseTopChatSessions } from './hosted/records.ts'
import { readTranscript } from './mirror/readTranscript.ts'
import { readSessionRow } from './sessions/rows/sessionListRow.ts'

/**
 * U+202E makes the text after it display from right to left, and U+2066 opens an isolated run;
 * neither may survive.
 */
const name = '\u202ereport exe.pdf\u2066'

// The readers run while the table is built; one that finds no record yields undefined and fails
// its row.
test.each([
  ['a session', readSessionRow({ id: 's', title: name })?.title],
  ['a native session', readClaudeSession({ id: 's', title: name })?.title],
  ['a chat in the list', parseTopChatSessions([{ id: 'c', title: name }])[0]?.title],
  ['a chat', parseTopChatSession({ id: 'c', title: name })?.title],
  ['whose conversation it is', readTranscript({ colleague: { name } })?.colleague?.name],
  ['who has a task in hand', normalizeDelegation({ colleagueName: name }).colleagueName],
])('a name reads as it was written: %s', (_, read) => expect(read).toBe('report exe.pdf'))

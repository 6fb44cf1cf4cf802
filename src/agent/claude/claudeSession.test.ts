/*
 * Checks how labels are shortened and how rows from a computer are read: a bad field is left out
 * or gets a plain value, while a row without an id or a message of another role is dropped alone.
 */
import { expect, test } from 'vitest'
import {
  claudeModelLabel,
  claudeRuntimeLabel,
  readClaudeSessions,
  readClaudeTranscript,
} from './claudeSession.ts'

/**
 * Gives each text back unchanged, so the expected labels are the very words in the code.
 */
const same = (text: string) => text

test('models and efforts are told in short', () => {
  expect(claudeModelLabel('claude-sonnet-4-5', same)).toBe('sonnet 4 5')
  expect(claudeRuntimeLabel({ model: 'claude-opus-4', effort: 'high', ultracode: false }, same)).toBe(
    'opus 4 · High',
  )
  // Ultracode takes the place of the effort, even when one is set.
  expect(claudeRuntimeLabel({ effort: 'xhigh', ultracode: true }, same)).toBe('默认模型 · Ultracode')
  expect(claudeRuntimeLabel({ ultracode: false }, same)).toBe('默认模型 · 默认推理')
})

test('a session says when it changed in either way, and a broken one takes no other with it', () => {
  // Months count from zero, so 4 is May and this is the same moment as the written time of row b.
  const at = Date.UTC(2026, 4, 1, 8)
  const rows = [
    { id: 'a', title: 'A', cwd: '/a', messageCount: 3, updatedAt: at, effort: 'high', resumable: true },
    { title: 'without an id' },
    { id: 'b', updatedAt: '2026-05-01T08:00:00Z', effort: 'extreme', messageCount: -1, ultracode: 'yes' },
    { id: 'c', updatedAt: 'yesterday' },
    null,
  ]
  const empty = { title: '', cwd: '', messageCount: 0, ultracode: false, resumable: false }
  // An unknown effort and an unreadable time vanish, a negative count becomes 0, and "yes" isn't
  // taken for true.
  expect(readClaudeSessions(rows)).toEqual([
    { ...rows[0], ultracode: false },
    { id: 'b', ...empty, updatedAt: at },
    { id: 'c', ...empty },
  ])
})

test('a transcript brings only pictures as pictures', () => {
  const picture = { mediaType: 'image/png', dataBase64: 'AA==' }
  const messages = [
    {
      id: '1',
      role: 'user',
      text: 'Look',
      images: [picture, { mediaType: 'text/html', dataBase64: 'AA==' }],
    },
    { id: '2', role: 'system', text: 'hidden' },
    { id: '3', role: 'assistant', kind: 'task', taskStatus: 'failed', taskLabel: 7 },
  ]
  expect(readClaudeTranscript({ id: 's', messages })?.messages).toEqual([
    { id: '1', role: 'user', text: 'Look', images: [picture] },
    { id: '3', role: 'assistant', text: '', kind: 'task', taskStatus: 'failed' },
  ])
})

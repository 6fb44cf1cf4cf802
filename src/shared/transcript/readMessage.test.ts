/*
 * Feeds damaged parts and messages to the readers and checks that the result has the fields that
 * drawing needs. Unknown kinds and unknown fields have to pass through untouched.
 */
import { expect, test } from 'vitest'
import { readMessage, readPart } from './readMessage.ts'

// Only the fields named in the last column are compared. Of the two pictures the null is dropped,
// while the one with a wrong source stays without it.
test.each([
  ['a thought that was left out', { type: 'reasoning', lean: { bytes: 9 } }, { text: '' }],
  ['a hidden thought', { type: 'reasoning', redactedData: 'x' }, { text: '' }],
  ['a call without arguments', { type: 'tool_use', id: 'a', name: 'ls', input: null }, { input: {} }],
  ['a call without a name', { type: 'tool_use', id: 'a' }, { name: 'tool' }],
  ['a result without an output', { type: 'tool_result', content: [1] }, { toolUseId: '', content: '' }],
  [
    'a result with a broken picture',
    { type: 'tool_result', images: [null, { source: 7 }] },
    { images: [{ type: 'image', dataBase64: '', source: undefined }] },
  ],
  [
    'a change without its path',
    { type: 'tool_result', details: { kind: 'diff' } },
    { details: { path: '' } },
  ],
  ['a size that is no number', { type: 'tool_result', lean: { bytes: '9' } }, { lean: undefined }],
  ['words that are no text', { type: 'text', text: { a: 1 } }, { text: '' }],
  ['no part at all', null, { type: 'text', text: '' }],
  ['a kind that nobody knows', { type: 'hologram', beam: 3 }, { type: 'hologram', beam: 3 }],
])('%s can be drawn', (_, part, read) => expect(readPart(part)).toMatchObject(read))

test('a message that is whole stays the same object, and a broken one keeps the places of its parts', () => {
  const whole = { id: 'a', role: 'user', content: [{ type: 'text', text: 'x' }], createdAt: 5, isNew: true }
  // Compares identity, not content: a copy with equal fields would fail.
  expect(readMessage(whole)).toBe(whole)
  // The null part turns into an empty text, so the second part is still found at index 1.
  const broken = {
    role: 'wizard',
    content: [null, { type: 'text' }],
    live: { growing: true },
    compaction: {},
  }
  expect(readMessage(broken)).toMatchObject({
    id: '',
    role: 'assistant',
    content: [{ text: '' }, { type: 'text', text: '' }],
    live: undefined,
    compaction: undefined,
  })
  // No role is given, so the message counts as the assistant's, and only there is an answer in
  // JSON unwrapped.
  expect(readMessage({ content: '{"answer":"好<CPA_DONE>"}' }).content).toEqual([
    { type: 'text', text: '好' },
  ])
  expect(readMessage({ content: 'plain' }).content).toEqual([{ type: 'text', text: 'plain' }])
  expect(readMessage(undefined).content).toEqual([])
})

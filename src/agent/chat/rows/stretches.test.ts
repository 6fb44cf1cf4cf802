/*
 * Checks that stretches follow the messages' places in the transcript, sixteen to each, and that
 * items without a place join the stretch before them.
 */
import { expect, test } from 'vitest'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { ChatItem } from './grouping.ts'
import { inStretches } from './stretches.ts'

const message = (mi: number, role: SessionMessage['role'] = 'user'): ChatItem => ({
  kind: 'message',
  key: String(mi),
  message: { id: '', role, content: [] },
  mi,
  isLast: false,
})
const written: ChatItem = { kind: 'run', key: 'run', live: { blocks: [] }, running: true }
const keysOf = (items: ChatItem[]) =>
  inStretches(items).map(({ key, items }) => [key, items.map((item) => item.key).join()])

test('older messages and what is being written leave the other stretches as they are', () => {
  const shown = [message(30), message(31), message(32)]
  expect(keysOf(shown)).toEqual([
    [1, '30,31'],
    [2, '32'],
  ])
  // 15 / 16 rounds down to 0, 30 and 31 give 1, and 32 gives 2, so earlier keys survive older
  // messages.
  expect(keysOf([message(15), message(16), ...shown, written])).toEqual([
    [0, '15'],
    [1, '16,30,31'],
    [2, '32,run'],
  ])
})

test('a reply stays where it was written', () => {
  expect(keysOf([message(31), written])).toEqual([[1, '31,run']])
  // By its place 32 the reply would open stretch 2, but assistant messages are never asked for
  // theirs.
  expect(keysOf([message(31), message(32, 'assistant'), message(33)])).toEqual([
    [1, '31,32'],
    [2, '33'],
  ])
})

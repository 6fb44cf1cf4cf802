import { expect, test } from 'vitest'
import type { SessionMessage } from '#agent/render/messages.ts'
import type { ChatItem } from './grouping.ts'
import { inStretches } from './stretches.ts'

const message = (mi: number): ChatItem => ({
  kind: 'message',
  key: String(mi),
  message: {} as SessionMessage,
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
  expect(keysOf([message(15), message(16), ...shown, written])).toEqual([
    [0, '15'],
    [1, '16,30,31'],
    [2, '32,run'],
  ])
})

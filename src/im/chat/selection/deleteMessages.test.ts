/*
 * Runs deleteChosen with a real MessageSelection and a hand-made visit whose relay answers when a
 * test says so. That lets a test change the selection or the rows between a request and its
 * answer. Polling for the number of requests comes before each answer, because the resolver
 * doesn't exist until the request is made.
 */
import { expect, test } from 'vitest'
import type { ChatVisit } from '../ChatVisit.ts'
import { MessageSelection } from '../message/MessageSelection.ts'
import { deleteChosen } from './deleteMessages.ts'

/** Deletes the first two of three messages. */
function begin() {
  const selection = new MessageSelection()
  // Holds the resolver of each request in order, so its length is also the number of requests
  // made.
  const asked: ((reply: object) => void)[] = []
  const said: string[] = []
  const messaging = {
    chats: { refreshConversations: () => {} },
    notice: { showImNotice: (text: string) => said.push(text) },
    signIn: { ask: () => new Promise((resolve) => asked.push(resolve)) },
    threads: { of: () => ({ remove: () => {} }) },
  }
  let rows = [1, 2, 3].map((seq) => ({ seq, type: 'text' }))
  // Takes a row out of later snapshots, as if the message had gone from the thread.
  const lose = (seq: number) => {
    rows = rows.filter((row) => row.seq !== seq)
  }
  const visit = {
    conv: 'd:1',
    // The chat stays open here, so a deletion can only become unwanted through its selection.
    isOpen: () => true,
    messaging,
    selection,
    thread: { snapshot: () => ({ rows }) },
  }
  selection.begin(1)
  selection.toggle(2)
  return {
    asked,
    lose,
    said,
    selection,
    deletion: deleteChosen(visit as unknown as ChatVisit, async () => true),
  }
}

test('a deletion ends with its selection, and leaves the next one alone', async () => {
  const { asked, deletion, selection } = begin()
  await expect.poll(() => asked.length).toBe(1)
  selection.end()
  selection.begin(3)
  asked[0]!({ ok: {} })
  await deletion
  expect(asked).toHaveLength(1)
  expect(selection.snapshot()).toMatchObject({ seqs: new Set([3]), deleted: undefined })
})

test('nobody is kept waiting for each message when the relay doesn’t answer', async () => {
  const { asked, deletion, selection } = begin()
  for (const at of [0, 1]) {
    await expect.poll(() => asked.length).toBe(at + 1)
    asked[at]!({ error: '请求超时' })
  }
  await deletion
  // Both requests are for message 1, which is asked for again after the first timeout. Message 2
  // is never tried and stays chosen with it.
  expect(asked).toHaveLength(2)
  expect(selection.snapshot()).toMatchObject({ seqs: new Set([1, 2]), deleted: undefined })
})

test('a message that went though its answer got lost counts as deleted', async () => {
  const { asked, deletion, lose, said, selection } = begin()
  lose(2)
  for (const [at, reply] of [{ ok: {} }, { error: '请求超时' }, { error: '请求超时' }].entries()) {
    await expect.poll(() => asked.length).toBe(at + 1)
    asked[at]!(reply)
  }
  await deletion
  // The rows are 1 and 3 by now. Message 2 is missing from between them, so its lost answer counts
  // as success and nothing is left to choose.
  expect(selection.snapshot().seqs).toBeUndefined()
  expect(said).toEqual(['已删除 2 条消息'])
})

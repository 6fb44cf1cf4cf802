import { expect, test } from 'vitest'
import type { ChatVisit } from '../ChatVisit.ts'
import { MessageSelection } from '../message/MessageSelection.ts'
import { deleteChosen } from './deleteMessages.ts'

test('a deletion ends with its selection, and leaves the next one alone', async () => {
  const selection = new MessageSelection()
  const asked: ((reply: object) => void)[] = []
  const messaging = {
    chats: { refreshConversations: () => {} },
    notice: { showImNotice: () => {} },
    signIn: { ask: () => new Promise((resolve) => asked.push(resolve)) },
    threads: { of: () => ({ remove: () => {} }) },
  }
  const rows = [1, 2, 3].map((seq) => ({ seq, type: 'text' }))
  const visit = {
    conv: 'd:1',
    isOpen: () => true,
    messaging,
    selection,
    thread: { snapshot: () => ({ rows }) },
  }
  selection.begin(1)
  selection.toggle(2)
  const deletion = deleteChosen(visit as unknown as ChatVisit, async () => true)
  await expect.poll(() => asked.length).toBe(1)
  selection.end()
  selection.begin(3)
  asked[0]!({ ok: {} })
  await deletion
  expect(asked).toHaveLength(1)
  expect(selection.snapshot()).toMatchObject({ seqs: new Set([3]), deleted: undefined })
})

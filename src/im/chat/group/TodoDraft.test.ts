import { expect, test, vi } from 'vitest'
import { heldReply } from '#relay/testRelay.ts'
import type { GroupTodos } from '../../data/groups/GroupTodos.ts'
import type { KeptForms } from '../../data/keptForms.ts'
import { TodoDraft } from './TodoDraft.ts'

function start(now = '2026-03-01T08:00') {
  const { give, reply } = heldReply<string | undefined>()
  const add = vi.fn(() => reply)
  const forms = { get: () => undefined, keep: () => true } as unknown as KeptForms
  const todos = { conv: 'g:hike', add } as unknown as GroupTodos
  const draft = new TodoDraft(todos, forms, 'demo', () => new Date(now).getTime())
  draft.write('订营地')
  draft.dueAt('2026-03-02T09:00')
  return { add, draft, give }
}

test.each([
  ['nothing', () => {}, { due: '', remind: [], repeat: '' }],
  [
    'another time',
    (draft: TodoDraft) => draft.dueAt('2026-03-05T09:00'),
    { due: '2026-03-05T09:00', remind: ['demo'] },
  ],
  ['somebody else', (draft: TodoDraft) => draft.toggle('lin'), { remind: ['demo', 'lin'] }],
])('%s that is chosen while a to-do is on its way is for the next one', async (_, choose, left) => {
  const { draft, give } = start()
  // add runs up to its request before it returns, so choose acts after the to-do was put together.
  const adding = draft.add()
  choose(draft)
  give(undefined)
  await adding
  expect(draft.snapshot()).toMatchObject({ text: '', isAdding: false, ...left })
})

test('a to-do whose time has passed in the form is not added until another one is chosen', async () => {
  // Now equals the due time here, and that already counts as past.
  const { add, draft, give } = start('2026-03-02T09:00')
  expect(await draft.add()).toBe(false)
  expect([draft.snapshot(), add.mock.calls]).toMatchObject([{ isPast: true, text: '订营地' }, []])
  draft.dueAt('2026-03-02T09:30')
  expect(draft.snapshot().isPast).toBe(false)
  give(undefined)
  expect(await draft.add()).toBe(true)
})

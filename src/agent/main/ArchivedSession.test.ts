/*
 * Tests the paging of an archived conversation against a mocked command, including a page that
 * fails and replies that are no session.
 */
import { expect, test, vi } from 'vitest'
import { ArchivedSession } from './ArchivedSession.ts'

const messages = (...ids: string[]) => ids.map((id) => ({ id, role: 'user', content: [] }))

test('the newest page comes first, earlier ones before it', async () => {
  // The answers are used up in order: the newest page, a failure, then the older page.
  const command = vi
    .fn()
    .mockResolvedValueOnce({ id: 'wsar-1', title: '周报', messages: messages('c'), msgOffset: 2 })
    .mockRejectedValueOnce(new Error('该电脑已离线'))
    .mockResolvedValueOnce({ id: 'wsar-1', title: '周报', messages: messages('a', 'b'), msgOffset: 0 })
  const session = new ArchivedSession('wsar-1', command)
  await session.load()
  await session.loadEarlier()
  // The failed page leaves the record already fetched in place, beside the error.
  expect(session.snapshot()).toMatchObject({ record: { msgOffset: 2 }, error: '该电脑已离线' })

  // Plain `load` repeats the page that failed, so the third call has the same parameters as the
  // second.
  await session.load()
  const { record, error } = session.snapshot()
  expect([record?.messages.map(({ id }) => id), record?.msgOffset, error]).toEqual([
    ['a', 'b', 'c'],
    0,
    undefined,
  ])
  const asked = { world: 'workspace', id: 'wsar-1' }
  expect(command.mock.calls.map(([, params]) => params)).toEqual([
    { ...asked, tail: 40 },
    { ...asked, before: 2, limit: 40 },
    { ...asked, before: 2, limit: 40 },
  ])
})

// Nothing at all, another id, and a missing list of messages.
test.each([undefined, { id: 'other', messages: [] }, { id: 'wsar-1' }])(
  'the reply %j is no session',
  async (reply) => {
    const session = new ArchivedSession('wsar-1', async () => reply)
    await session.load()
    expect(session.snapshot()).toEqual({ loading: false, error: '这段对话不存在或已被删除。' })
  },
)

/*
 * Checks how `TaskLists` shares requests, asks for changes by etag and falls back to null. A fake
 * link hands out scripted replies in order and records the parameters of each request.
 */
import { expect, test } from 'vitest'
import { TaskLists } from './TaskLists.ts'

const rows = [{ id: 'a', createdAt: 1 }]

function computer(replies: unknown[]) {
  const asked: unknown[] = []
  const link = {
    accountName: () => 'ann',
    targetHost: () => 'mac',
    command: async (_method: string, params?: object) => {
      asked.push(params)
      // An `Error` in the script stands for a request that fails.
      const reply = replies.shift()
      if (reply instanceof Error) throw reply
      return reply
    },
  }
  return { asked, link, tasks: new TaskLists(link) }
}

test('callers at the same time share one request, later ones ask for changes only', async () => {
  const { tasks, asked } = computer([
    { etag: 'e1', items: rows },
    { etag: 'e1', unchanged: true },
  ])
  const both = await Promise.all([tasks.tasksList(), tasks.tasksList()])
  expect(both[0]).toBe(both[1])
  expect(asked).toHaveLength(1)
  await tasks.tasksList()
  expect(asked[1]).toEqual({ delta: { etag: 'e1' } })
})

test('a reply that fits nothing is asked for once more, from the start', async () => {
  // The first call uses up two replies and succeeds on the second. The next gets nonsense twice
  // and gives up with null, which makes four requests. The last one fails outright, and that
  // becomes null as well.
  const { tasks, asked } = computer(['nonsense', rows, 'nonsense', 'nonsense', new Error('gone')])
  expect(await tasks.tasksList()).toEqual(rows)
  expect(asked).toEqual([{ delta: {} }, { delta: {} }])
  expect(await tasks.tasksList()).toBeNull()
  expect(asked).toHaveLength(4)
  expect(await tasks.tasksList()).toBeNull()
})

test('without a computer there is no list', async () => {
  const { link } = computer([])
  link.targetHost = () => {
    throw new Error('未选择电脑')
  }
  expect(await new TaskLists(link).tasksList()).toBeNull()
})

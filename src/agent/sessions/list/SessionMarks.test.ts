/*
 * Runs SessionMarks against a made-up computer, with a clock moved by hand and views kept in
 * memory. Each test sets the computer's tasks, lets time pass and compares the marks, which covers
 * the spacing of loads, tasks that are left out and end times ahead of the phone's clock.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { SessionViews } from '../../mirror/SessionViews.ts'
import { testCodeHost } from '../testCodeHost.ts'
import { SessionMarks } from './SessionMarks.ts'

function open(...tasks: object[]) {
  const computer = testCodeHost({})
  const { clock, it } = computer
  const views = new SessionViews(memoryKeyValue(), clock)
  const marks = new SessionMarks(computer.host, () => ['a', 'b'], views)
  it.tasks = tasks
  const stop = marks.subscribe(() => {})
  const shown = () => Object.fromEntries(marks.snapshot().marks)
  return { ...computer, views, marks, stop, shown }
}

test('what goes on shows, and what ended shows until somebody looks', async () => {
  const { clock, it, marks, notify, shown } = open(
    { sessionId: 'a', status: 'running', updatedAt: 1 },
    { sessionId: 'b', status: 'running', world: 'workspace' },
    { sessionId: 'b', status: 'asleep' },
    null as unknown as object,
  )
  // The first load waits 0 ms. Only a's task counts: the others have another world, an unknown
  // status or are no record at all.
  await clock.advance(0)
  expect(shown()).toEqual({ a: 'running' })

  // The computer's clock is ahead.
  it.tasks = [{ sessionId: 'a', status: 'error', updatedAt: 1, finishedAt: clock.now() + 60_000 }]
  notify((handlers) => handlers.bgTasks?.())
  await clock.advance(1999)
  expect(shown()).toEqual({ a: 'running' })
  await clock.advance(1)
  expect(shown()).toEqual({ a: 'error' })
  marks.opened('a')
  expect(shown()).toEqual({})
})

test('what ended in a conversation while it was open is no news in the list', async () => {
  const { clock, it, marks, stop, views, shown } = open()
  await clock.advance(0)
  stop()
  it.tasks = [
    { sessionId: 'a', status: 'done', finishedAt: clock.now() + 5000 },
    { sessionId: 'b', status: 'done', finishedAt: clock.now() + 5000 },
  ]
  // Noted while nobody listens, 5000 ms before the end. The next load settles it for a; b was
  // never left.
  views.markSessionLeft('a')
  marks.subscribe(() => {})
  await clock.advance(0)
  expect(shown()).toEqual({ b: 'done' })
})

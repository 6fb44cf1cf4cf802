/*
 * Checks ProgressThrottle on a clock moved by hand: run events go in, and the tests look at what
 * was sent and when, or at the progress held for the task.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { ProgressThrottle } from './ProgressThrottle.ts'

function follow() {
  const clock = new ManualClock()
  const sent: unknown[] = []
  const progress = new ProgressThrottle(
    { onSend: (task) => sent.push(progress.progress(task)), onUpdate: () => {} },
    clock,
  )
  // Emptied by every look, so an expectation sees what was sent since the one before.
  return { clock, progress, sent: () => sent.splice(0) }
}

const call = (name: string, input = {}) => ({ type: 'tool-call', block: { name, input } })
const failure = { type: 'tool-result', result: { isError: true } }
const says = (text: string, ...parts: object[]) => ({
  type: 'message-stop',
  message: { role: 'assistant', content: [{ type: 'text', text }, ...parts] },
})

test('the first step is told at once, later ones now and then, a change of state at once', async () => {
  const { clock, progress, sent } = follow()
  progress.push(1, call('browser'))
  expect(sent()).toEqual([{ steps: 1, step: '操作浏览器', started: true }])
  for (let second = 1; second <= 9; second++) {
    await clock.advance(1000)
    progress.push(1, call(second === 9 ? 'computer' : 'screenshot'))
  }
  expect(sent()).toEqual([])
  // The first step went out at 0 s, so the one at 1 s set a timer for 9 more seconds, which the
  // later ones share. At 10 s it sends 1 + 9 = 10 steps with the latest name.
  await clock.advance(1000)
  expect(sent()).toEqual([{ steps: 10, step: '操作电脑界面', started: true }])
  progress.push(1, { type: 'permission-asked' })
  expect(sent()).toMatchObject([{ phase: 'permission' }])
  // This step would be due at 20 s, but end cancels its timer.
  progress.push(1, call('browser'))
  progress.end(1)
  await clock.advance(20_000)
  expect(sent()).toEqual([])
  expect(clock.pending).toBe(0)
})

test('a failed step is marked once, until the next one', () => {
  const { progress } = follow()
  progress.push(1, failure)
  // A failure before any step changes nothing, so no progress is stored.
  expect(progress.progress(1)).toBeUndefined()
  progress.push(1, call('browser'))
  progress.push(1, failure)
  progress.push(1, failure)
  expect(progress.progress(1)?.step).toBe('操作浏览器(这一步报错)')
  progress.push(1, call('browser'))
  expect(progress.progress(1)?.step).toBe('操作浏览器')
})

test('what the assistant writes beside a tool is a note, unless it can’t be said', () => {
  const { progress } = follow()
  const tool = { type: 'tool_use' }
  progress.push(1, says('先看看目录', tool))
  expect(progress.progress(1)).toEqual({ steps: 0, started: true, note: '先看看目录', noteStep: 1 })
  progress.push(1, says('办好了'))
  expect(progress.progress(1)?.note).toBe('先看看目录')
  // The text asks for a password: the note goes, while noteStep stays.
  progress.push(1, says('密码是多少', tool))
  expect(progress.progress(1)).toEqual({ steps: 0, started: true, noteStep: 1 })
})

/*
 * Follows tasks of an AI colleague through AgentTasks against a sandbox relay: approving,
 * answering, cancelling and what storage keeps. The tests turn on the order in which decisions and
 * lists arrive, so several replace signIn.ask to double a request, hold a reply back or let it
 * fail. Beneath them lie two rules of ChatTasks: a decision under way is shared by equal ones, and
 * a list asked for before a decision is dropped.
 */
import { expect, test, vi } from 'vitest'
import { heldReply } from '#relay/testRelay.ts'
import { writeImAux } from '#shared/im/auxStore.ts'
import { startSandbox } from '../../../../../sandbox/server.ts'
import { testGroup } from '../../groups/testGroup.ts'
import { memoryPhone } from '../../testSurroundings.ts'

const it = testGroup(startSandbox)

async function open(kind: string, phone = memoryPhone()) {
  it.order('groupAgent', { conv: it.conv, colleagueId: 'col-mia' })
  const messaging = await it.start(it.username, phone)
  // ChatTasks loads nothing for a chat that isn't open, so without this no task would show up.
  messaging.openChat.loadOpenedThread(it.conv)
  const tasks = messaging.tasks.of(it.conv)
  const { taskId } = it.order('agentTask', { conv: it.conv, kind }) as { taskId: string }
  // Looked up anew each time, as the list and its tasks are replaced on a change.
  const task = () => tasks.snapshot().tasks.find((one) => one.taskId === taskId)
  return { ...messaging, notice: messaging.notice, tasks, task, taskId, signIn: messaging.signIn }
}

test('a task is allowed, works by itself and is done; the next start still shows it', async () => {
  const phone = memoryPhone()
  const { task, taskId, tasks } = await open('approval', phone)
  await vi.waitFor(() => expect(task()).toMatchObject({ status: 'awaiting', canApprove: true }))
  await tasks.approve(taskId, true)
  await vi.waitFor(() => expect(task()?.status).toBe('done'))
  const next = await it.start(it.username, phone)
  // The chat isn't opened in this start, so the task can only come from the kept list.
  expect(next.tasks.of(it.conv).snapshot().tasks).toMatchObject([{ taskId }])
})

test('an approval that a browser sends twice is no failure', async () => {
  const { notice, signIn, task, taskId, tasks } = await open('approval')
  await vi.waitFor(() => expect(task()?.status).toBe('awaiting'))
  const { ask } = signIn
  vi.spyOn(signIn, 'ask').mockImplementation(async (...request) => {
    // The relay gets the approval twice and the caller sees only the second reply. If that is a
    // refusal, approve reloads the list and takes a task that is queued, running, done or failed
    // as allowed.
    if (request[0] === 'POST') await ask(...request)
    return ask(...request)
  })
  const told = vi.spyOn(notice, 'showImNotice')
  await tasks.approve(taskId, true)
  expect(told).not.toHaveBeenCalled()
})

test('a question is answered once; an answer that comes too late is no failure', async () => {
  const { signIn, task, taskId, tasks } = await open('question')
  await vi.waitFor(() => expect(task()?.pendingAsk).toBeDefined())
  const { questionId } = task()!.pendingAsk!
  const ask = vi.spyOn(signIn, 'ask')
  // Both have the same task and question, so the second gets the promise of the first and one post
  // goes out.
  await Promise.all([
    tasks.answer(taskId, questionId, { answer: '并进去' }),
    tasks.answer(taskId, questionId, { answer: '并进去' }),
  ])
  expect(ask.mock.calls.filter(([, path]) => path.endsWith('/answer'))).toHaveLength(1)
  // The question is settled by now; a 404 for it counts as answered and doesn't throw.
  await tasks.answer(taskId, questionId, { answer: '单独一张表' })
  // An error without a status isn't that case, so it must reach the form as an exception.
  ask.mockImplementation(async (method) => (method === 'POST' ? { error: '网络错误' } : undefined))
  await expect(tasks.answer(taskId, questionId, { answer: '并进去' })).rejects.toThrow('网络错误')
})

test('an answered question is gone before the new list is there, and an older list does not bring it back', async () => {
  const { signIn, task, taskId, tasks } = await open('question')
  await vi.waitFor(() => expect(task()?.pendingAsk).toBeDefined())
  const { ask } = signIn
  const lists: (() => void)[] = []
  const spy = vi.spyOn(signIn, 'ask').mockImplementation(async (method, path, body) => {
    const reply = await ask(method, path, body)
    // The wait comes after the sandbox has replied, so what is held back is a list from before the
    // answer, with the question still in it.
    if (path.includes('/status')) await new Promise<void>((resolve) => lists.push(resolve))
    return reply
  })
  void tasks.refreshAgentStatus()
  await vi.waitFor(() => expect(lists).toHaveLength(1))
  void tasks.answer(taskId, task()!.pendingAsk!.questionId, { answer: '并进去' })
  await vi.waitFor(() => expect(task()?.pendingAsk).toBeUndefined())
  // This list was asked for when no decision had been taken, and one has been since, so it is
  // dropped. The second request, held in turn, brings the list that counts.
  lists[0]!()
  await vi.waitFor(() => expect(lists).toHaveLength(2))
  expect(task()?.pendingAsk).toBeUndefined()
  // Later requests go through unhindered, while the second list still waits to be released.
  spy.mockRestore()
  lists[1]!()
  await vi.waitFor(() => expect(task()?.status).toBe('done'))
})

test('a late answer to one question leaves the next one in sight', async () => {
  const { signIn, task, taskId, tasks } = await open('questions')
  await vi.waitFor(() => expect(task()?.pendingAsk).toBeDefined())
  const first = task()!.pendingAsk!.questionId
  const { ask } = signIn
  const late = heldReply<void>()
  const spy = vi.spyOn(signIn, 'ask').mockImplementation(async (method, ...question) => {
    const reply = await ask(method, ...question)
    // The relay has the answer and can ask its next question while the phone still waits for the
    // reply.
    if (method === 'POST') await late.reply
    return reply
  })
  const answered = tasks.answer(taskId, first, { answer: '并进去' })
  await vi.waitFor(() => expect(task()?.pendingAsk?.questionId).not.toBe(first))
  // The wait above also ends while no question is there at all, so the next one needs a wait of
  // its own.
  await vi.waitFor(() => expect(task()?.pendingAsk).toBeDefined())
  const isAsked: boolean[] = []
  // Notes at each change whether a question is in sight, since one that vanished for a moment
  // wouldn't show in the final state. Settling the first must leave a question with another id
  // alone.
  tasks.subscribe(() => isAsked.push(task()?.pendingAsk !== undefined))
  late.give()
  await answered
  expect([task()?.pendingAsk, isAsked.includes(false)]).toEqual([expect.anything(), false])
  spy.mockRestore()
})

test('the next question of a task is another one, even while the answer to the first is on its way', async () => {
  const { signIn, taskId, tasks } = await open('work')
  const ask = vi.spyOn(signIn, 'ask').mockResolvedValue({ error: '网络错误' })
  // The question's id is part of what makes decisions equal, so q1 and q2 don't share a promise
  // and both are posted.
  const answers = ['q1', 'q2'].map((id) => tasks.answer(taskId, id, { answer: '好' }))
  expect((await Promise.allSettled(answers)).map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  expect(ask.mock.calls.filter(([method]) => method === 'POST')).toHaveLength(2)
  ask.mockRestore()
})

test('a failure is told at once, however long the list takes', async () => {
  const { notice, signIn, task, taskId, tasks } = await open('approval')
  await vi.waitFor(() => expect(task()?.canApprove).toBe(true))
  // The post fails at once and a list never comes. The error must count as uncertain, or approve
  // would wait for the list to see whether the task was decided.
  const spy = vi
    .spyOn(signIn, 'ask')
    .mockImplementation((method) =>
      method === 'POST' ? Promise.resolve({ error: '没有网络' }) : new Promise(() => {}),
    )
  await tasks.approve(taskId, true)
  expect(notice.snapshot().text).toBe('没有网络')
  expect(task()?.canApprove).toBe(true)
  spy.mockRestore()
})

test('a task is stopped; what the relay refuses is told', async () => {
  const { notice, task, taskId, tasks } = await open('background')
  await vi.waitFor(() => expect(task()?.canCancel).toBe(true))
  await tasks.cancel(taskId)
  // Needs no waiting: cancel returns only after the list asked for behind it has been dealt with.
  expect(task()?.status).toBe('cancelled')
  await tasks.cancel(taskId)
  expect(notice.snapshot().text).toBe('')
  // A cancelled task is in none of the states that count as allowed, so this refusal is told.
  await tasks.approve(taskId, true)
  expect(notice.snapshot().text).not.toBe('')
})

test('what was kept for more than a week is no longer shown', async () => {
  const kept = async (days: number) => {
    const phone = memoryPhone()
    // The limit is 7 days: 6 are within it, 8 are not. The null among the rows is left out on
    // reading, so one task remains, not two.
    const value = { at: Date.now() - days * 86_400_000, active: [{ taskId: 'old', name: 'Leo' }, null] }
    writeImAux(it.username, `agentLive:${it.conv}`, value, phone.keyValue)
    return (await it.start(it.username, phone)).tasks.of(it.conv).snapshot().tasks.length
  }
  expect([await kept(6), await kept(8)]).toEqual([1, 0])
})

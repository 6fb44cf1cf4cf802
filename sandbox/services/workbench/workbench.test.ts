/*
 * Tries the workbench from outside: a test phone asks the endpoints, and control orders play the
 * colleagues and bring about trouble. One sandbox serves all tests, while each test starts with a
 * newly connected phone and another busyWorkbench order, whose group lands in `conv`. The helpers
 * read `phone` and `conv` when they are called, so they work only once beforeEach has run.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../server.ts'
import { TestPhone } from '../../testPhone.ts'

let sandbox: Sandbox
let phone: Awaited<ReturnType<typeof TestPhone.connect>>
let conv: string

beforeAll(async () => {
  sandbox = await startSandbox({ speed: 100 })
})
afterAll(() => sandbox.close())

beforeEach(async () => {
  phone = await TestPhone.connect(sandbox)
  // `control` sends the phone's account along, so the phone has to be connected first.
  conv = control('busyWorkbench').conv
})

const control = (action: string, more: object = {}) =>
  sandbox.control({ action, account: phone.account, ...more }) as { conv: string; card: string; work: string }

const get = async (path: string, query: object = {}) =>
  (await phone.ask('GET', `/app/im/${path}?${new URLSearchParams({ conv, ...query })}`)).body
/**
 * The body is spread last: a test that passes its own requestId replaces the random one and can
 * send the same order twice.
 */
const post = (path: string, body: object) =>
  phone.ask('POST', `/app/im/${path}`, { conv, requestId: crypto.randomUUID(), ...body })
const change = async (op: string, id: string, more: object = {}) => {
  // The revision is read just before the order, since one that is out of date is declined with
  // 409.
  const { revision } = (await get('workbench-tasks', { id })).task
  return post('workbench-tasks', { op, id, revision, ...more })
}
const mia = { kind: 'ai', id: 'col-mia' }

test('a busy group has results in two spaces, and colleagues and a bot at work', async () => {
  const { groups } = (await phone.ask('GET', '/app/im/workbenches/overview')).body
  // 30 and 10 make the resultCount of 40 below, which is also the verifyCount and the sum of the
  // two blocks of 20.
  const spaces = [
    { id: '', resultCount: 30 },
    { name: '开新店', resultCount: 10 },
  ]
  const own = groups.find((group: { conv: string }) => group.conv === conv)
  expect(own).toMatchObject({ title: '门店月报', resultCount: 40, workbenches: spaces })
  const { botActivities, workingIds } = await get('workbench-activity')
  expect(workingIds).toEqual(['col-mia', `bot:bot-${phone.account}`, 'col-leo'])
  expect(botActivities).toMatchObject([{ botId: `bot-${phone.account}`, startedAt: expect.any(Number) }])
  const { prefix } = await get('results', { verifyCount: '40', withTags: 'true' })
  expect(prefix.blocks.map(({ length }: { length: number }) => length)).toEqual([20, 20])
  expect(sandbox.faults(phone.account)).toEqual([])
})

test('a colleague starts, asks, goes on with the answer, and says when it has finished', async () => {
  const { card } = control('work', { op: 'start', on: 'result', worker: 'col-leo' })
  const comments = async () => (await get('results', { view: 'comments', id: card })).comments
  control('work', { op: 'ask', card, worker: 'col-leo' })
  // The newest comes first: the question is on top and points at the comment that set the work
  // going.
  const [question, asked] = await comments()
  expect(question).toMatchObject({ author: { kind: 'ai', id: 'col-leo' }, targetId: asked.id })
  expect(asked.approvals).toMatchObject([{ workState: 'running', waitingForReply: true }])
  const reply = { id: card, viewedRevision: 1, text: '要', mentions: [], targetId: question.id }
  await post('results', { op: 'comment', ...reply })
  // The phone's reply was the newest until now. The work walks its remaining steps on a clock, so
  // the colleague's last word is polled for rather than read once.
  await expect.poll(async () => (await comments())[0]).toMatchObject({ author: { id: 'col-leo' } })
  const { notifications } = (await phone.ask('GET', '/app/im/results/notifications?since=0')).body
  expect(notifications.at(-1)).toMatchObject({ kind: 'reply', conv })
})

test('an approval that was taken back can’t be given any more', async () => {
  const { results } = await get('results')
  const { comments } = await get('results', { view: 'comments', id: results[2].id })
  const [[gone], [waits]] = comments.map((comment: { approvals: object[] }) => comment.approvals)
  // Both look open to the owner; only the attempt to approve shows that the first was taken back.
  expect([gone, waits]).toMatchObject([{ canDecide: true }, { canDecide: true }])
  const decide = async ({ taskId }: { taskId: string }) =>
    (await phone.ask('POST', '/app/im/result-work', { conv, id: results[2].id, taskId, op: 'approve' })).body
  expect(await decide(gone)).toEqual({ unavailable: true })
  expect(await decide(waits)).toEqual({})
})

test('whoever is at a task isn’t disturbed by another assignment, and the last one closes it', async () => {
  // Held work stops half way and stays running, so the test alone decides when mia's ends.
  control('holdWork', { conv, on: true })
  const { task } = (await post('workbench-tasks', { op: 'create', text: '盘点' })).body
  const { participants } = await get('results', { view: 'participants' })
  const [me, lin] = participants.map(({ id, kind }: { id: string; kind: string }) => ({ id, kind }))
  const taskNow = async () => (await get('workbench-tasks', { id: task.id })).task
  await change('assign', task.id, { assignee: mia, assignees: [mia, lin] })
  const { work } = await taskNow()
  await change('assign', task.id, { assignee: mia, assignees: [mia, me] })
  // The same work id shows that mia's work went on untouched while lin's leg gave way to mine.
  expect(await taskNow()).toMatchObject({ work: { id: work.id }, assignments: [{}, { assignee: me }] })
  // `me` has an open leg, so only that one closes; without one the order would have closed mia's
  // as well.
  await change('complete', task.id, { text: '我的好了' })
  expect(await taskNow()).toMatchObject({ done: false, assignments: [{ done: false }, { done: true }] })
  control('work', { op: 'finish', card: task.id })
  expect(await taskNow()).toMatchObject({ done: true, completionId: expect.any(String) })
})

test('a note gives a colleague something to do while the task is open or done', async () => {
  control('holdWork', { conv, on: true })
  const { task } = (await post('workbench-tasks', { op: 'create', text: '写周报' })).body
  await change('annotate', task.id, { text: '@小满 先列提纲', mentions: [mia] })
  const followups = async () => (await get('workbench-tasks', { id: task.id })).task.activeFollowups
  expect(await followups()).toBe(1)
  // Failed work is no longer active, so the count falls from 1 to 0.
  control('work', { op: 'fail', card: task.id })
  expect(await followups()).toBe(0)
})

test('questions fail, orders fail, and answers get lost when an order says so', async () => {
  control('workbenchTrouble', { failingReads: 1, lostAnswers: 1 })
  // The first question uses up the one failing read, so the second gets through.
  expect(await get('workbenches')).toHaveProperty('error')
  expect(await get('workbenches')).toHaveProperty('workbenches')
  const order = { op: 'create', text: '一次', requestId: 'same' }
  // The order is carried out and only its answer is lost, hence the 503. The repeat bears the same
  // requestId, so it succeeds without adding a second result.
  expect((await post('results', order)).status).toBe(503)
  expect((await post('results', order)).status).toBe(200)
  expect((await get('results', { q: '一次' })).results).toHaveLength(1)
})

test('the assistant adds a task for whoever wants that', async () => {
  const ask = { conv, question: '新建任务：买灯泡', history: [], locale: 'zh' }
  const { actions, answer } = (await phone.ask('POST', '/app/im/workbench-assistant', ask)).body
  expect([answer, actions]).toMatchObject([expect.any(String), [{ ok: true, tool: 'create_task' }]])
  // New tasks stand at the front, so index 0 is the one just added.
  expect((await get('workbench-tasks', { state: 'open' })).tasks[0]).toMatchObject({ text: '买灯泡' })
})

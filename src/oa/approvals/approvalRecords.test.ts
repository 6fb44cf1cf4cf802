/*
 * Tests how approvals are read, which actions they allow, and how OpenApproval sends these when
 * answers fail or get lost, followed by the inbox's days, attachment kinds and the CSV export. The
 * later tests run against testOffice, whose routes give fixed replies or call a function; a bare
 * number stands for a failed HTTP status. Many of them change a shared object between two calls,
 * so that the next fetch sees what the relay would have by then.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { testOffice } from '../testOffice.ts'
import { isAwaitingMyApproval, readApproval } from './approval.ts'
import { type Actor, isAllowed, type OaApprovalAction, wasDone } from './approvalActions.ts'
import { approvalDays, noChoice } from './centre/ApprovalInbox.ts'
import { dayHeading } from './centre/dayHeading.ts'
import { exportApprovalsCsv } from './centre/exportApprovalsCsv.ts'
import { attachmentKind } from './detail/AttachedFile.ts'
import { approvalNodes, isUndivided } from './detail/approvalNodes.ts'
import { listedComments, OpenApproval } from './detail/OpenApproval.ts'

/**
 * `more` is spread last, so a case can replace even the approver, as the one with an agent does.
 */
const step = (stepNo: number, username: string, status = 'pending', more = {}) => ({
  stepNo,
  status,
  approver: { username },
  mode: 'any',
  ...more,
})
/**
 * Goes through readApproval like a real reply, so the number 7 becomes the id '7'. By default the
 * approval is pending in step 2, which the cases below rely on.
 */
const record = (more = {}) =>
  readApproval({ id: 7, status: 'pending', stepNo: 2, steps: [], createdAt: 1, ...more })!

const over = { status: 'approved' }
/**
 * Both marks are set on purpose: the system's mark has to win over the permission to delete.
 */
const note = { id: 1, canDelete: true, system: true }

afterEach(() => vi.unstubAllGlobals())

test('a broken part of an approval takes nothing else with it', () => {
  // Each field is broken in its own way, and beside the broken rows stands a good one that has to
  // survive them.
  const approval = record({
    sn: 5,
    initiator: null,
    steps: [null, { approver: 'x' }, step(1, 'a')],
    files: { constructor: { name: 'a.pdf' }, broken: 3 },
    comments: [{ id: 0, body: 'x' }, {}],
    remaining: null,
    form: [],
    createdAt: 1e300,
  })
  // toMatchObject also compares the length of arrays, so the single step proves that the two
  // broken ones were dropped.
  expect(approval).toMatchObject({ id: '7', sn: '', steps: [{ stepNo: 1 }], form: {}, createdAt: 0 })
  // The name "constructor" is an ordinary key in a Map, where a plain object would already have
  // something under it. The entry 3 is no record and goes.
  expect([...approval.files]).toEqual([['constructor', { name: 'a.pdf', size: 0 }]])
  // The comment with the id 0 stays, for zero is an id too; the one without any is dropped. An
  // amount of null is read as none, not as 0.
  expect([approval.comments.length, approval.remaining]).toEqual([1, undefined])
  expect(readApproval({ sn: 'x' })).toBeUndefined()
})

test('nothing in an approval turns letters around', () => {
  // U+202E makes the text after it run from right to left, so this name would be shown as
  // "exe.png". The marks are taken out of the whole record at once, hence also from nested names
  // and form values.
  const { files, form } = record({ form: { why: 'a\u202eb' }, files: { 1: { name: '\u202egnp.exe' } } })
  expect([form.why, files.get('1')?.name]).toEqual(['ab', 'gnp.exe'])
})

// The present step is 2 throughout. In the second case my entry is pending, but in step 3, so it
// isn't my turn yet.
test.each([
  ['it waits for me, however I write my name', [step(2, 'Me')], {}, true],
  ['a later step', [step(2, 'a'), step(3, 'me')], {}, false],
  [
    'an AI colleague of my name',
    [step(2, 'me', 'pending', { approver: { username: 'me', agent: true } })],
    {},
    false,
  ],
  ['it is over', [step(2, 'me')], { status: 'rejected' }, false],
])('%s', (_, steps, more, awaits) =>
  expect(isAwaitingMyApproval(record({ steps, ...more }), 'me')).toBe(awaits),
)

test('each step of the flow shows how it stands', () => {
  const steps = [step(1, 'a', 'approved'), step(1, 'b', 'skipped'), step(2, 'c'), step(2, 'd'), step(3, 'e')]
  const marks = (more = {}) => approvalNodes(record({ steps, ...more })).map(({ mark }) => mark)
  // Five entries make three nodes. Step 1 is done though one of its approvers was skipped, since
  // the approval has moved on to step 2.
  expect(marks()).toEqual(['done', 'now', 'later'])
  // After a cancellation nothing is under way any more, so step 2 falls from "now" to "later".
  expect(marks({ status: 'cancelled' })).toEqual(['done', 'later', 'later'])
  // One rejection marks the whole step as refused, although the other entry is still pending.
  expect(marks({ status: 'rejected', steps: [step(1, 'a', 'rejected'), step(1, 'b')] })).toEqual(['refused'])
  const [, present] = approvalNodes(record({ steps }))
  expect(isUndivided(present!.entries)).toBe(true)
  // Two approvers who merely wait can be shown as one; a comment on an entry sets it apart.
  expect(isUndivided([...present!.entries, { ...present!.entries[0]!, comment: '?' }])).toBe(false)
})

const nobody = { me: 'me', isAdmin: false, members: [] }
// The first object changes the approval, the second the actor. An admin may archive only what is
// no longer pending, and being an admin doesn't help with reminding, which belongs to whoever
// filed it.
test.each<[string, OaApprovalAction, object, Partial<Actor>, boolean]>([
  ['an admin archives what is over', { kind: 'archive', archived: true }, over, { isAdmin: true }, true],
  ['nobody else does', { kind: 'archive', archived: true }, over, {}, false],
  ['nor what is under way', { kind: 'archive', archived: true }, {}, { isAdmin: true }, false],
  ['I withdraw my own', { kind: 'cancel' }, { mine: true }, {}, true],
  ['but not once it is over', { kind: 'cancel' }, { ...over, mine: true }, {}, false],
  ['nobody is reminded of what others filed', { kind: 'urge' }, {}, { isAdmin: true }, false],
  ['what the system wrote stays', { kind: 'deleteComment', id: '1' }, { comments: [note] }, {}, false],
])('%s', (_, action, more, actor, isDone) =>
  expect(isAllowed(action, record(more), { ...nobody, ...actor })).toBe(isDone),
)

const before = record({
  steps: [step(2, 'me')],
  comments: [{ id: 1, body: '旧', author: { username: 'me' } }],
})
const after = record({
  status: 'approved',
  archivedAt: 5,
  steps: [step(2, 'me', 'approved'), step(2, 'lin')],
  comments: [{ id: 2, body: '新', author: { username: 'me' } }],
})

// lin goes from 0 to 1 pending entries, zhou stays at 0. The old comment's words don't count as
// sent: its id was known before, and it is gone afterwards.
test.each<[OaApprovalAction, boolean]>([
  [{ kind: 'approve', comment: '' }, true],
  [{ kind: 'reject', comment: '' }, false],
  [{ kind: 'cancel' }, false],
  [{ kind: 'current', to: 'lin' }, true],
  [{ kind: 'reassign', to: 'zhou' }, false],
  [{ kind: 'archive', archived: true }, true],
  [{ kind: 'comment', body: '新' }, true],
  [{ kind: 'comment', body: '旧' }, false],
  [{ kind: 'deleteComment', id: '1' }, true],
])('after a lost answer to %j it shows whether it was done', (action, isDone) =>
  expect(wasDone(action, before, after, 'me')).toBe(isDone),
)

// Either answer looks like a failure although the approval went through. Only the next copy can
// tell, so a 409 mustn't be believed without looking either.
test.each([
  ['whose answer was lost', 502],
  ['that a browser sent once more, and the relay refused then,', 409],
])('an approval %s was given all the same; sent once, it counts once', async (_, answer) => {
  let status = 'pending'
  // The status changes before the failure is returned: the relay has acted, and only its answer is
  // bad.
  const act = vi.fn(() => {
    status = 'approved'
    return answer
  })
  const office = testOffice(
    {},
    {
      'GET /app/oa/approvals/a1': () => ({
        id: 'a1',
        org: 'o1',
        status,
        stepNo: 1,
        canAct: status === 'pending',
        steps: [step(1, 'me', status)],
      }),
      'POST /app/oa/approvals/a1/act': act,
    },
  )
  const opened = new OpenApproval(office.organisation, 'a1')
  await opened.refresh()
  const left = new AbortController()
  const dropped = opened.act({ kind: 'approve', comment: '' }, left.signal)
  // The signal is aborted while the first fetch is still under way, so the attempt ends with
  // undefined and sends nothing. The single call counted at the end confirms that.
  left.abort()
  expect(await dropped).toBeUndefined()
  const { signal } = new AbortController()
  // Two taps at once: the first gets its result from the copy fetched after the failure, the
  // second ends with undefined and sends no request of its own.
  const twice = [1, 2].map(() => opened.act({ kind: 'approve', comment: '' }, signal))
  expect(await Promise.all(twice)).toEqual([{ ok: {} }, undefined])
  expect([opened.snapshot().approval?.status, act.mock.calls.length]).toEqual(['approved', 1])
})

test('an approval that was refused is sent again, though another was given elsewhere since', async () => {
  const steps = [step(1, 'me')]
  const act = vi.fn<() => object | number>(() => 403)
  const { organisation } = testOffice(
    {},
    {
      'GET /app/oa/approvals/a1': () => ({ id: 'a1', status: 'pending', stepNo: 1, canAct: true, steps }),
      'POST /app/oa/approvals/a1/act': act,
    },
  )
  const opened = new OpenApproval(organisation, 'a1')
  await opened.refresh()
  const approve = () => opened.act({ kind: 'approve', comment: '' }, new AbortController().signal)
  expect(await approve()).toEqual({ error: 'HTTP 403' })
  // An approval in my name now appears, given elsewhere. Had the refused attempt been kept as
  // lost, my approved entries going from 0 to 1 would pass for its success and nothing would be
  // sent. A 403 is a certain refusal, so it was forgotten, and the second call goes out.
  steps.unshift(step(1, 'me', 'approved'))
  act.mockReturnValue({})
  await approve()
  expect(act).toHaveBeenCalledTimes(2)
})

test('an opinion stays until it went along, or somebody else has to decide', async () => {
  const asked = { id: 'a1', status: 'pending', stepNo: 1, canAct: true, mine: true, steps: [step(1, 'me')] }
  const office = testOffice(
    { members: [{ username: 'zhou' }] },
    {
      'GET /app/oa/approvals/a1': asked,
      'POST /app/oa/approvals/a1/add-approver': {},
      'POST /app/oa/approvals/a1/urge': {},
      'POST /app/oa/approvals/a1/reassign': {},
    },
  )
  // zhou has to be among the known members, or isAllowed would refuse both adding and handing on.
  await office.organisation.reloadRole()
  const opened = new OpenApproval(office.organisation, 'a1')
  await opened.refresh()
  opened.write({ opinion: '齐全' })
  const { signal } = new AbortController()
  for (const action of [{ kind: 'current', to: 'zhou' }, { kind: 'urge' }] as const)
    expect(await opened.act(action, signal)).toEqual({ ok: {} })
  expect(opened.snapshot().opinion).toBe('齐全')
  await opened.act({ kind: 'reassign', to: 'zhou' }, signal)
  expect(opened.snapshot().opinion).toBe('')
})

test('a comment whose answer was lost is there once, however often it is sent before the phone is back', async () => {
  const comments: object[] = []
  let isAway = false
  // The comment is stored first, then the connection goes: the answer is 502, and fetches fail
  // with 503 until isAway is reset.
  const post = vi.fn((body: unknown) => {
    comments.push({ id: 5, author: { username: 'me' }, ...(body as object) })
    isAway = true
    return 502
  })
  const office = testOffice(
    {},
    {
      'GET /app/oa/approvals/a1': () => (isAway ? 503 : { id: 'a1', comments }),
      'POST /app/oa/approvals/a1/comments': post,
    },
  )
  const opened = new OpenApproval(office.organisation, 'a1')
  await opened.refresh()
  opened.write({ comment: '收到' })
  const send = () => opened.act({ kind: 'comment', body: '收到' }, new AbortController().signal)
  // The first error comes from the post, the second from the fetch that goes before any sending.
  // The second attempt therefore never reaches the post.
  expect([await send(), await send()]).toEqual([{ error: 'HTTP 502' }, { error: 'HTTP 503' }])
  expect(opened.snapshot().comment).toBe('收到')
  isAway = false
  // The fetch works again and shows comment 5, which wasn't in the copy from before the first
  // attempt. That settles it as done without another post.
  expect(await send()).toEqual({ ok: {} })
  expect([opened.snapshot().comment, post.mock.calls.length]).toEqual(['', 1])
})

test.each([
  ['goes from the box', '收到', ''],
  ['leaves there what was typed since', '收到，谢谢', '收到，谢谢'],
])('a comment that had seemed to fail, and is seen after the outage, %s', async (_, typed, left) => {
  const comments: object[] = []
  let isAway = false
  const office = testOffice(
    {},
    {
      'GET /app/oa/approvals/a1': () => (isAway ? 503 : { id: 'a1', comments }),
      'POST /app/oa/approvals/a1/comments': (body) => {
        comments.push({ id: comments.length + 1, author: { username: 'me' }, ...(body as object) })
        // Only the first comment brings the outage; the second is answered normally.
        isAway = comments.length === 1
        return isAway ? 502 : {}
      },
    },
  )
  const opened = new OpenApproval(office.organisation, 'a1')
  await opened.refresh()
  opened.write({ comment: '收到' })
  const { signal } = new AbortController()
  const action = { kind: 'comment', body: '收到' } as const
  await opened.act(action, signal)
  expect(opened.snapshot().failed).toEqual({ action, error: 'HTTP 502' })
  opened.write({ comment: typed })
  isAway = false
  const changed = vi.spyOn(office.organisation, 'changed')
  // Merely looking again clears the failure and reports the change once. The box is emptied only
  // if it still holds the words that were sent.
  await opened.refresh()
  expect(changed).toHaveBeenCalledOnce()
  expect(opened.snapshot()).toMatchObject({ comment: left, failed: undefined })
  // Whoever still has the question before them is answered; said anew, it is another comment.
  await opened.act(action, signal)
  expect(comments).toHaveLength(1)
  // A copy with the same content is a new object, and by that it counts as meant anew; the very
  // object that had failed was answered above without sending.
  await opened.act({ ...action }, signal)
  expect(comments).toHaveLength(2)
})

test('what the app was sending when it ended isn’t offered once more if it has arrived', async () => {
  const asked = { id: 'a1', status: 'pending', stepNo: 1, canAct: true, steps: [step(1, 'me')] }
  // The same words were there before anything was sent. They mustn't be taken for the new comment,
  // which is why the second opening still offers it.
  const comments = [{ id: 4, body: '收到', author: { username: 'me' } }]
  // Never settles, like a request that was cut off when the app ended.
  const never = () => new Promise<number>(() => {})
  const office = testOffice(
    {},
    {
      'GET /app/oa/approvals/a1': () => ({ ...asked, comments }),
      'POST /app/oa/approvals/a1/comments': never,
      'POST /app/oa/approvals/a1/act': never,
    },
  )
  // Each call makes a new OpenApproval for the same approval, as after a restart; what was typed
  // has to outlive the earlier one.
  const open = async () => {
    const opened = new OpenApproval(office.organisation, 'a1')
    await opened.refresh()
    return opened
  }
  const { signal } = new AbortController()
  const first = await open()
  first.write({ comment: '收到', opinion: '齐全' })
  void first.act({ kind: 'comment', body: '收到' }, signal)
  const second = await open()
  expect(second.snapshot()).toMatchObject({ comment: '收到', opinion: '齐全' })
  // Now there is a second comment with these words and a new id, so the text is dropped; the
  // opinion hasn't arrived and stays.
  comments.push({ id: 5, body: '收到', author: { username: 'me' } })
  expect((await open()).snapshot()).toMatchObject({ comment: '', opinion: '齐全' })
  // My approved entry carries the opinion, which proves that it went along with the decision.
  Object.assign(asked, { canAct: false, steps: [{ ...step(1, 'me', 'approved'), comment: '齐全' }] })
  expect((await open()).snapshot().opinion).toBe('')
})

test('why nothing was decided is told at once, however long the next look takes', async () => {
  // The first reply serves the refresh, the second the fetch before deciding. Any further fetch
  // hangs for good, so the test would time out if act waited for one.
  const replies = [{ id: 'a1' }, 503]
  const office = testOffice(
    {},
    { 'GET /app/oa/approvals/a1': () => replies.shift() ?? new Promise<number>(() => {}) },
  )
  const opened = new OpenApproval(office.organisation, 'a1')
  await opened.refresh()
  const outcome = await opened.act({ kind: 'approve', comment: '' }, new AbortController().signal)
  expect([outcome, opened.snapshot().isActing]).toEqual([{ error: 'HTTP 503' }, false])
})

test('an approval of another organisation isn’t shown, and what was there before stays', async () => {
  const reply = { id: 'a1', org: 'o1', sn: 'BX-1' }
  const office = testOffice({}, { 'GET /app/oa/approvals/a1': () => reply })
  const opened = new OpenApproval(office.organisation, 'a1')
  await opened.refresh()
  // The same object is sent again as one of o2. The copy loaded before stays, now with an error
  // beside it.
  reply.org = 'o2'
  await opened.refresh()
  expect(opened.snapshot()).toMatchObject({ approval: { sn: 'BX-1' }, error: '审批详情暂时无法加载' })
})

// The fetched list never holds comment 999. If it is full, its absence proves nothing and the
// comment is kept; with one place free it would have been listed, so it counts as deleted. The box
// is emptied in both cases.
test.each([
  ['has no room left, it stays in sight', listedComments, true],
  ['lacks it, somebody has deleted it', listedComments - 1, false],
])('where the relay’s list of comments %s', async (_, listed, isShown) => {
  const comments = Array.from({ length: listed }, (_, id) => ({ id: id + 1, body: '旧' }))
  const office = testOffice(
    {},
    {
      'GET /app/oa/approvals/a1': { id: 'a1', comments },
      'POST /app/oa/approvals/a1/comments': { id: 999 },
    },
  )
  const opened = new OpenApproval(office.organisation, 'a1')
  await opened.refresh()
  opened.write({ comment: '新' })
  await opened.act({ kind: 'comment', body: '新' }, new AbortController().signal)
  const { approval, comment } = opened.snapshot()
  expect([approval!.comments.some(({ id }) => id === '999'), comment]).toEqual([isShown, ''])
})

test('the list shows the open approval too, and names its days', () => {
  // Months count from 0, so 6 is July. Noon in local time keeps the day clear of midnight.
  const at = (day: number) => new Date(2026, 6, day, 12).getTime()
  const row = (id: string, day: number) => record({ id, createdAt: at(day) })
  // The open approval c isn't in the list and joins the day it was created on, after a.
  const days = approvalDays([row('a', 3), row('b', 1)], row('c', 3))
  expect(days.map(({ approvals, key }) => [key, approvals.map(({ id }) => id).join()])).toEqual([
    ['2026-07-03', 'a,c'],
    ['2026-07-01', 'b'],
  ])
  // Here the open copy has the id of a listed one and takes its place, since it is the one that
  // shows the decision.
  const [decided] = approvalDays([row('a', 3)], record({ id: 'a', createdAt: at(3), status: 'approved' }))
  expect(decided!.approvals.map(({ status }) => status)).toEqual(['approved'])
  expect(dayHeading(at(3), 'zh', at(1))).toEqual({ date: '07.03', rest: '周五' })
  // 3e10 milliseconds are about 347 days, which puts "now" in June 2027; a day from another year
  // is given with its year.
  expect(dayHeading(at(3), 'en', at(1) + 3e10)).toEqual({ date: '07.03', rest: 'Fri 2026' })
})

// The ending counts without regard to case; "scan" has none, so there the flag decides.
test.each([
  ['IMG_1.HEIC', false, 'image'],
  ['scan', true, 'image'],
  ['clip.MOV', false, 'video'],
  ['contract.pdf', false, 'document'],
])('%s opens as what it is', (name, isPicture, kind) => expect(attachmentKind(name, isPicture)).toBe(kind))

test('a table is saved whole or not at all, and no name in it acts as a formula', async () => {
  const row = { id: 'a1', sn: 'S"1', typeName: '=1+1', initiator: { username: 'lin' }, status: 'approved' }
  // The same row comes twice, as may happen between pages, and is exported once.
  const list = { approvals: [row, row], more: false }
  const office = testOffice(
    { myRole: 'admin' },
    {
      'GET /app/oa/approvals': () => list,
      'GET /app/oa/approvals/a1': { ...row, form: { 事由: '两行\n"话"' } },
    },
  )
  await office.organisation.reloadRole()
  const save = vi.fn(async (_base64: string) => {})
  const { signal } = new AbortController()
  const filter = { box: 'all', ...noChoice } as const
  expect(await exportApprovalsCsv(office.organisation, filter, signal, save)).toBe('已导出 1 单')
  const text = Buffer.from(save.mock.lastCall![0], 'base64').toString()
  // A quote inside a field is doubled, and the apostrophe before "=1+1" makes spreadsheets take it
  // as text.
  expect(text).toContain(`\n"S""1","'=1+1","lin","已通过",`)
  // A line break stays within its quoted field, so the record isn't torn in two.
  expect(text).toMatch(/"事由:两行\n""话"""$/)

  // The relay now claims there is more but keeps sending the same row. The export gives up, and
  // the count of 1 shows that save wasn't called again.
  list.more = true
  const refusal = await exportApprovalsCsv(office.organisation, filter, signal, save)
  expect([refusal, save.mock.calls.length]).toEqual(['导出失败，未保存不完整数据', 1])
})

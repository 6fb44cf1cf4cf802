/*
 * Drives the inbox, opened approvals, the CSV export and attachments against a sandbox server,
 * without rendering anything. `visit` signs somebody in and waits until their organisation and
 * list have loaded; what it subscribes to is gathered in `stops` and ended after each test. The
 * tests then act through one person's objects and wait for the effects to show up, partly in
 * somebody else's.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { organisationFor } from '../Organisation.ts'
import type { OaApprovalAction } from './approvalActions.ts'
import { ApprovalInbox } from './centre/ApprovalInbox.ts'
import { exportApprovalsCsv } from './centre/exportApprovalsCsv.ts'
import { AttachedFile } from './detail/AttachedFile.ts'
import { OpenApproval } from './detail/OpenApproval.ts'

const phone = testPhone(startSandbox, { speed: 100 })
/**
 * Nobody keeps the controller, so this signal can't abort: it is for calls that are meant to run
 * to their end.
 */
const wanted = new AbortController().signal
const stops: (() => void)[] = []

beforeAll(() => {
  // One object plays both `document` and `window`, so events of either arrive at the same target
  // and the page counts as visible.
  const page = Object.assign(new EventTarget(), { visibilityState: 'visible' })
  vi.stubGlobal('document', page)
  vi.stubGlobal('window', page)
})

afterEach(() => {
  // `splice(0)` empties the array while handing over its contents, so the next test doesn't stop
  // these again.
  for (const stop of stops.splice(0)) stop()
})

/** Somebody of the cast in the middle of their approvals. */
async function visit(username: string) {
  const ctl = await phone.signIn({ username, password: `sandbox-${username}` })
  const organisation = organisationFor(ctl, 'org-juniper')
  const inbox = new ApprovalInbox(organisation)
  // The listeners do nothing; they keep both stores subscribed to until the test is over.
  stops.push(
    organisation.subscribe(() => {}),
    inbox.subscribe(() => {}),
  )
  await vi.waitFor(() => expect(organisation.snapshot().detail.isReady).toBe(true))
  await vi.waitFor(() => expect(inbox.list.snapshot().isLoaded).toBe(true))
  const open = async (id: string) => {
    const approval = new OpenApproval(organisation, id)
    stops.push(approval.subscribe(() => {}))
    await vi.waitFor(() => expect(approval.snapshot().approval).toBeDefined())
    return approval
  }
  return { organisation, inbox, open, rows: () => inbox.list.snapshot().rows }
}

test('two decide about the same claim: the second is refused, and everybody hears how it went', async () => {
  const [demo, zhou, emma] = await Promise.all([visit('demo'), visit('zhou'), visit('emma')])
  const claim = demo
    .rows()
    .find(({ initiator, typeName }) => initiator.username === 'emma' && typeName === '报销')!
  // Both open the claim before either decides, so the later decision comes from somebody who had
  // it in front of them all along.
  const [hers, theirs] = await Promise.all([demo.open(claim.id), zhou.open(claim.id)])
  hers.write({ opinion: '同意' })
  expect(await hers.act({ kind: 'approve', comment: '同意' }, wanted)).toHaveProperty('ok')
  // A decision that went through also clears the written opinion.
  expect(hers.snapshot()).toMatchObject({ opinion: '', approval: { status: 'approved', canAct: false } })
  const late = await theirs.act({ kind: 'reject', comment: '' }, wanted)
  expect(late).toEqual({ error: '审批状态或权限已变化，请刷新后重试' })
  // The test reloads nothing here: the claim has to leave this list by itself.
  await vi.waitFor(() => expect(zhou.rows().map(({ id }) => id)).not.toContain(claim.id))
  emma.inbox.show({ box: 'mine', status: 'approved' })
  await vi.waitFor(() => expect(emma.rows().map(({ id }) => id)).toContain(claim.id))
})

test('an approval is handed on, talked about and archived by whoever may do that', async () => {
  const [demo, zhou] = await Promise.all([visit('demo'), visit('zhou')])
  const leave = demo.rows().find(({ typeName }) => typeName === '请假')!
  const approval = await demo.open(leave.id)
  // Reduces an outcome to its error text. An accepted action gives undefined, which the checks
  // below take as a yes.
  const refusal = async (action: OaApprovalAction) => (await approval.act(action, wanted))?.error
  expect(await refusal({ kind: 'after', to: 'nobody' })).toMatch('权限已变化')
  expect(await refusal({ kind: 'comment', body: '' })).toBe('评论须为 1–1000 字')
  // The emoji is one character but two UTF-16 units: 501 characters with a `length` of 1002, too
  // long by either count.
  expect(await refusal({ kind: 'approve', comment: '😀'.repeat(501) })).toBe('审批意见最多 500 字')
  expect(await refusal({ kind: 'comment', body: '周五前给你' })).toBeUndefined()
  // Relies on the newest comment standing last.
  const comment = approval.snapshot().approval!.comments.at(-1)!
  expect(comment).toMatchObject({ body: '周五前给你', canDelete: true })
  await approval.act({ kind: 'deleteComment', id: comment.id }, wanted)
  expect(approval.snapshot().approval!.comments).not.toContainEqual(comment)
  expect(await refusal({ kind: 'reassign', to: 'chen' })).toBeUndefined()
  expect(approval.snapshot().approval!.steps[0]!.approver.username).toBe('chen')
  expect(await refusal({ kind: 'archive', archived: true })).toMatch('归档权限')

  zhou.inbox.show({ box: 'all', status: 'rejected' })
  await vi.waitFor(() => expect(zhou.rows().length).toBeGreaterThan(0))
  const [over] = zhou.rows()
  const finished = await zhou.open(over!.id)
  await finished.act({ kind: 'archive', archived: true }, wanted)
  expect(finished.snapshot().approval!.isArchived).toBe(true)
})

test('a list of all grows by pages and is saved as one table', async () => {
  const { inbox, organisation, rows } = await visit('demo')
  inbox.show({ box: 'all' })
  await vi.waitFor(() => expect(rows()).toHaveLength(30))
  await inbox.list.loadMore()
  // 60 different ids out of two pages of 30 mean that the second page repeats nothing of the
  // first.
  expect(new Set(rows().map(({ id }) => id)).size).toBe(60)

  const saved: string[] = []
  const save = async (base64: string, name: string) => {
    // Each saved file adds two entries, its text and its name, so a `length` of 2 below means one
    // file.
    saved.push(Buffer.from(base64, 'base64').toString(), name)
  }
  const { filter } = inbox.snapshot()
  const said = await exportApprovalsCsv(organisation, filter, wanted, save)
  const [text = '', name] = saved
  const lines = text.split('\n')
  // The first line is the header: 13 lines are told as 12 approvals. A line break at the end would
  // make this one too many.
  expect(said).toBe(`已导出 ${lines.length - 1} 单`)
  expect([lines[0], name]).toEqual([
    '\uFEFF"单号","类型","发起人","状态","发起时间","表单"',
    '审批导出-all.csv',
  ])
  expect(text).toContain('"Emma Clarke (emma)"')

  const left = new AbortController()
  const ended = exportApprovalsCsv(organisation, filter, left.signal, save)
  // Aborts after the export has started but before it is awaited. It has to end without a message
  // and without a second file, so `saved` stays at 2.
  left.abort()
  expect([await ended, saved.length]).toEqual([undefined, 2])
  const none = { ...filter, month: '2001-01' }
  expect(await exportApprovalsCsv(organisation, none, wanted, save)).toBe('没有可导出的单据')
})

test('an attachment is fetched once for all who want it, and again after it was let go', async () => {
  const { inbox, open, organisation, rows } = await visit('demo')
  inbox.show({ box: 'all', type: 'org-juniper-payment' })
  await vi.waitFor(() => expect(rows()[0]?.typeName).toBe('付款'))
  const { approval } = (await open(rows()[0]!.id)).snapshot()
  // The fallback pair covers an approval without files: the name is then '' and the next check
  // fails with a clear message.
  const [[id, { name }] = ['', { name: '' }]] = [...approval!.files]
  expect(name).toMatch(/\.txt$/)
  const file = new AttachedFile(organisation.signIn, approval!.id, id)
  const [one, other] = await Promise.all([file.load(), file.load()])
  expect([one, await one!.text()]).toEqual([other, expect.stringContaining('云杉印务')])
  // Letting go during a load makes that load end in undefined, even though the file had been
  // fetched before.
  const late = file.load()
  file.letGo()
  expect(await late).toBeUndefined()
  // `toBe` compares identity, so a file with the same contents passes here as long as it is a new
  // object.
  expect(await file.load()).not.toBe(one)
  expect(await new AttachedFile(organisation.signIn, approval!.id, 'gone').load()).toBeUndefined()
})

/*
 * Fills one organisation with 70 approvals, made from five templates in turn and filed oldest
 * first. The first 50 are then settled through `decide`, the same way a request would do it, and
 * the last 20 stay pending. Once the marks for unseen news are wiped, links and comments go
 * straight into the stored objects. The organisation and its five types have to exist before this
 * runs.
 */
import { organisation as juniper } from '../../../core/cast.ts'
import { png } from '../../../core/png.ts'
import type { World } from '../../../core/world.ts'
import { relayFilesOf } from '../../files/relayFiles.ts'
import { organisationsIn } from '../state.ts'
import { type Approval, type Approvals, approvalsOf, nextCommentId } from './Approvals.ts'

const hourMs = 3_600_000
const count = 70

/** What the phones of the cast find there: enough for several pages, in all states, and with everything that a form holds. */
export function fillArchive(world: World) {
  const organisation = organisationsIn(world).get(juniper.id)!
  const approvals = approvalsOf(world, organisation)
  const now = world.clock.now()
  const kind = (name: string) => organisation.types.find((type) => type.name === name)!
  const [leave, trip, claim, payment, seal] = ['请假', '出差', '报销', '付款', '用印'].map(kind)
  // Kept once and shared by the claims. Its id stands in `files` as well as in the form, because
  // the download endpoint looks at `files` alone.
  const receipt = relayFilesOf(world).keep(
    'IMG_2041.png',
    png(480, 640, (x, y) => (Math.floor(x * 12 + y * 16) % 2 ? [246, 244, 238] : [226, 220, 208])),
  )
  const contract = relayFilesOf(world).keep(
    '青桐设计年度印刷服务合同（2026 修订版）.txt',
    Buffer.from('甲方：青桐设计\n乙方：云杉印务\n\n双方就 2026 年度印刷服务达成如下约定。\n'),
  )
  const one = (...approvers: string[]) =>
    approvers.map((name) => ({ approvers: [name], mode: 'all' as const }))
  // Functions, so that each filing gets a form and steps of its own: `file` stores the form
  // without copying it. It computes nothing either, so the total is written out here: 553 + 733 =
  // 1286.
  const forms = [
    (at: number) => ({
      type: claim!,
      initiator: at % 2 ? 'emma' : 'chen',
      steps: [{ approvers: ['demo', 'zhou'], mode: 'any' as const }],
      cc: ['chen'],
      files: [receipt.id],
      form: {
        purpose: at % 2 ? 'Client workshop in Shanghai' : '上海客户现场验收，往返两天',
        items: [
          { day: '2026-06-11', what: '交通', amount: '553', receipt: [receipt.id] },
          { day: '2026-06-12', what: '住宿', amount: '733', receipt: [] },
        ],
        total: 1286,
        capitals: '人民币壹仟贰佰捌拾陆元整',
      },
    }),
    (at: number) => ({
      type: leave!,
      initiator: at % 3 ? 'emma' : 'zhou',
      steps: one('demo', 'zhou'),
      form: { kind: '年假', start: '2026-07-01T09:00', end: '2026-07-01T18:00', length: 540, reason: '' },
    }),
    () => ({
      type: payment!,
      initiator: 'chen',
      steps: one('zhou', 'demo'),
      cc: ['emma', 'demo'],
      files: [contract.id],
      form: { payee: '云杉印务', amount: '12800.5', claims: [], contract: [contract.id] },
    }),
    () => ({
      type: trip!,
      initiator: 'demo',
      steps: [{ approvers: ['zhou', 'chen', '小满'], mode: 'any' as const }],
      cc: ['emma'],
      form: { place: '杭州', start: '2026-06-20', end: '2026-06-22' },
    }),
    () => ({
      type: seal!,
      initiator: 'demo',
      steps: one('zhou'),
      form: { paper: '=2026 合作备忘录', copies: '3' },
    }),
  ]
  for (let at = 0; at < count; at++) {
    // The first is 490 hours old, the last 7.
    const createdAt = now - (count - at) * 7 * hourMs
    const approval = approvals.file({ ...forms[at % forms.length]!(at), createdAt })
    if (at < count - 20) decideLongAgo(approvals, approval, at)
  }
  for (const approval of approvals.all) approval.news.clear()
  const named = (name: string) => approvals.all.filter(({ type }) => type.name === name)
  const budget = named('报销').find(({ status }) => status === 'approved')!
  // Both payments are among the pending ones, and pending counts as drawing money: 1286 - 300 -
  // 486.5 leaves 499.5 on the claim.
  for (const [at, { links }] of named('付款').slice(-2).entries())
    links.push({ id: budget.id, allocated: at ? 486.5 : 300 })
  const latest = named('报销').at(-1)!
  latest.comments.push(
    {
      id: nextCommentId(),
      author: 'zhou',
      body: '发票抬头再核对一下？',
      createdAt: latest.createdAt + hourMs,
    },
    {
      id: nextCommentId(),
      author: 'zhou',
      body: '周敏 催办了这份申请',
      createdAt: latest.createdAt + hourMs,
      system: true,
    },
  )
}

function decideLongAgo(approvals: Approvals, approval: Approval, at: number) {
  const actedAt = approval.createdAt + 2 * hourMs
  // Steps with one approver take a round each; a step in mode `any` is through after one round,
  // and a rejection ends it at once.
  while (approval.status === 'pending') {
    const [who] = approvals.awaited(approval)
    // Turns down 4, 15, 26, 37 and 48, which is one of each template.
    const verdict = at % 11 === 4 ? 'rejected' : 'approved'
    approvals.decide(approval, who!, verdict, at % 4 ? '' : '行程与验收单一致。')
  }
  // `decide` stamped the present time. Skipped entries have no time and stay without one.
  for (const entry of approval.steps) if (entry.actedAt) entry.actedAt = actedAt
  if (at % 13 === 0) approval.archivedAt = actedAt + 24 * hourMs
}

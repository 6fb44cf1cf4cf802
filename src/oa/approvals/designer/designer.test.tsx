/*
 * Drives the editor and the list of approval kinds in a browser, against an office whose answers
 * are a table keyed by request. `load` waits until the kinds and the organisation's details are
 * there; `edit` builds on it and renders the editor, with helpers that fill in the last field on
 * the page. Several tests swap an entry of `replies` while a page is open and call `tellOa`, after
 * which the list is read again. Results are judged by what is shown, by whether `done` was called
 * and by the requests sent.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { endGeneration } from '#relay/http/signIn.ts'
import { heldReply } from '#relay/testRelay.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { askBefore, LeaveQuestions, LeavingContext } from '#ui/layers/leaving.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { testOffice } from '../../testOffice.ts'
import { OaApprovalsView } from '../OaApprovalsView.tsx'
import { ApprovalTypeEditor } from './ApprovalTypeEditor.tsx'
import { ApprovalTypeList } from './ApprovalTypeList.tsx'
import { disableApprovalType } from './saveApprovalType.ts'

/**
 * Serves both as the key of a reply and as the name under which `count` tells how often it was
 * asked.
 */
const types = 'GET /app/oa/orgs/o1/types'
/**
 * Nobody here is called `left`, whom the stored kind below still lists as allowed to see it.
 */
const members = [
  { memberId: 'm1', username: 'zhou', realName: '周敏', role: 'owner' },
  { username: '小满', agent: true, role: 'member' },
]
/**
 * The flow carries three rules, of which the tests need only the number, and a restriction to one
 * role and one account.
 */
const stored = {
  id: 't1',
  name: '付款',
  category: '财务',
  fields: [{ key: 'payee', label: '收款方', kind: 'text', required: true }],
  visibility: { all: false, members: [{ username: 'left' }], departments: [], roles: ['member'] },
  flow: { steps: [{ approvers: [{ username: '$dept_leader' }], mode: 'any' }], cc: [], rules: [1, 2, 3] },
  capabilities: { approvalFormV2: true, flowPreview: true },
}

// Designs outlive a page, so one left by an earlier test would otherwise turn up in the next
// editor for `t1`.
beforeEach(() => localStorage.clear())

/**
 * `replies` is spread last, so a test can put its own list under the `types` key. That list must
 * hold exactly one kind, or the wait below never ends.
 */
async function load(role: string, replies: Parameters<typeof testOffice>[1] = {}) {
  const office = testOffice({ members, myRole: role }, { [types]: { types: [stored] }, ...replies })
  const { organisation } = office
  // Keeps the organisation observed until a page does so itself; callers end it with `stop`.
  const stop = organisation.subscribe(() => {})
  await vi.waitFor(() => expect(organisation.snapshot().types).toHaveLength(1))
  await vi.waitFor(() => expect(organisation.snapshot().detail.isReady).toBe(true))
  return { ...office, stop }
}

/**
 * With `isNew` the editor gets no `initial` and so creates a kind, although the list still holds
 * one.
 */
async function edit(replies: Parameters<typeof testOffice>[1], isNew = false) {
  const office = await load('admin', replies)
  const done = vi.fn()
  // Collects what the editor wants asked before somebody is led elsewhere, so that a test can put
  // those questions itself.
  const away = new LeaveQuestions()
  const [type] = office.organisation.snapshot().types
  const page = await render(
    <LeavingContext value={{ onBack: () => () => {}, onLedAway: away.add }}>
      <div style={{ height: 800 }}>
        <ApprovalTypeEditor
          organisation={office.organisation}
          {...(!isNew && { initial: type! })}
          close={closeWith(vi.fn())}
          done={done}
        />
      </div>
    </LeavingContext>,
  )
  // Ended only after the page is rendered, so there is no gap in which nobody observes the
  // organisation.
  office.stop()
  const save = page.getByRole('button', { name: '保存', exact: true })
  // Takes the last group of that name, which belongs to the field or column added most recently.
  // The option must match exactly, as one label may be part of another.
  const choose = async (group: string, option: string) => {
    await page.getByRole('group', { name: group }).last().getByRole('button').first().click()
    await page.getByRole('dialog').getByRole('button', { name: option, exact: true }).click()
  }
  // Also works on the last field, so a test must add a field before it names it.
  const name = async (label: string, key: string) => {
    await page.getByRole('textbox', { name: '显示名' }).last().fill(label)
    await page.getByRole('textbox', { name: '字段标识 key' }).last().fill(key)
  }
  return Object.assign(page, { away, office, done, save, choose, name })
}

const price = { key: 'price', label: '价格', kind: 'number', required: false }
const items = { key: 'items', label: '物品', kind: 'group', required: false, fields: [price] }

test('a form with detail rows is designed; problems are told one at a time', async () => {
  // An empty object answers the request as a success, and the mock keeps the body as its first
  // argument.
  const bodies = vi.fn((_: unknown) => ({}))
  const page = await edit({ 'POST /app/oa/orgs/o1/types': bodies }, true)
  await page.save.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('类型名须为 1–24 字')
  // The spaces are there to be trimmed: the body below has the bare name, and the key `price `
  // loses its space as well.
  await page.getByRole('textbox', { name: '类型名' }).fill(' 采购 ')
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
  await page.getByRole('button', { name: '添加字段' }).click()
  await page.name('物品', 'items')
  await page.choose('字段类型', '明细组')
  // The group has no column yet, so this attempt must be refused before anything is sent; the body
  // compared below is that of the first request.
  await page.save.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('明细组需要一层子字段，不能嵌套或留空')
  await page.getByRole('button', { name: '添加明细字段' }).click()
  await page.name('价格', 'price ')
  await page.choose('字段类型', '数字')
  await page.save.click()
  await vi.waitFor(() => expect(page.done).toHaveBeenCalledOnce())
  // The limits 0 and 20 were never typed in; they come with a group by default. Three empty lists
  // under `visibility` mean that everybody may start the kind.
  expect(bodies.mock.calls[0]).toEqual([
    {
      name: '采购',
      icon: '',
      fields: [{ ...items, minItems: 0, maxItems: 20 }],
      visibility: { members: [], departments: [], roles: [] },
      approvers: [],
      cc: [],
    },
  ])
})

test('a field sums what stands in the detail rows', async () => {
  const bodies = vi.fn((_: unknown) => ({}))
  // The rows are there from the start, so only the sum has to be designed.
  const page = await edit({
    [types]: { types: [{ ...stored, fields: [items] }] },
    'PATCH /app/oa/types/t1': bodies,
  })
  await page.getByRole('button', { name: '添加字段' }).click()
  await page.name('总价', 'total')
  await page.choose('字段类型', '计算')
  await page.choose('计算方式', '合计')
  await page.choose('从明细组合计(可选)', '物品')
  // Must follow the choice of the group, whose columns are what can be picked here.
  await page.choose('明细数字字段', '价格')
  // What stands there already takes nothing along.
  await page.choose('从明细组合计(可选)', '物品')
  await page.save.click()
  await vi.waitFor(() => expect(page.done).toHaveBeenCalledOnce())
  const formula = { op: 'sum', group: 'items', sources: ['price'] }
  const total = { key: 'total', label: '总价', kind: 'computed', required: false, formula }
  // The rows are compared by key alone, while the sum must match in full, including the column
  // that was chosen before the group was picked a second time.
  expect(bodies.mock.calls[0]).toMatchObject([{ fields: [{ key: 'items' }, total] }])
})

test('a lost answer is looked up in the list; branches and the scope of others stay as they are', async () => {
  // This is what the list shows after the save: the new name, and `left` gone from the members. It
  // has to yield the same body as the draft, or the lost answer would count as a failure.
  const saved = { ...stored, name: '付款申请', visibility: { ...stored.visibility, members: [] } }
  const bodies: unknown[] = []
  const page = await edit({
    'PATCH /app/oa/types/t1': (body) => {
      // The change takes effect although the answer is 502. Saving then reads the list again,
      // finds `t1` with the same content and reports success.
      bodies.push(body)
      page.office.replies[types] = { types: [saved] }
      return 502
    },
    'POST /app/oa/types/t1/resolve': {
      matchedRuleIndex: 1,
      steps: [{ approvers: [{ username: 'zhou', realName: '周敏' }] }],
      cc: [],
    },
  })
  // Somebody must be chosen to start the request before its chain can be resolved.
  await page.choose('预览发起人', '周敏')
  await page.getByRole('button', { name: '解析真实审批链' }).click()
  // The index counts from 0 and the page from 1, so `matchedRuleIndex: 1` is shown as branch 2.
  await expect.element(page.getByText('命中条件分支 2')).toBeVisible()
  await expect.element(page.getByText(/含 3 条条件分支/)).toBeVisible()
  await page.getByRole('checkbox', { name: 'left（已失效，点击移除）' }).click()
  await page.getByRole('textbox', { name: '类型名' }).fill('付款申请')
  // The chain was resolved for the draft as it stood before these edits, so it may no longer be
  // shown.
  await expect.element(page.getByText('真实流程预览')).not.toBeInTheDocument()
  await page.save.click()
  await vi.waitFor(() => expect(page.done).toHaveBeenCalledOnce())
  // One body in the list means that nothing was sent twice. It has no `rules`, so the three
  // branches are not part of what a save writes, and the role is passed on as it was.
  expect(bodies).toEqual([
    {
      name: '付款申请',
      fields: stored.fields,
      visibility: { members: [], departments: [], roles: ['member'] },
      approvers: [{ approvers: ['$dept_leader'], mode: 'any' }],
      cc: [],
    },
  ])
})

test('a kind that has changed meanwhile can be neither saved nor taken out of use', async () => {
  const page = await edit({})
  await page.getByRole('textbox', { name: '类型名' }).fill('我的')
  // The new reply must be in place before the event, which makes the organisation read its list
  // again.
  page.office.replies[types] = { types: [] }
  page.office.tellOa({ event: 'org', org: 'o1' })
  await expect.element(page.getByText('类型或管理权限已变化，请保留输入后返回刷新。')).toBeVisible()
  await expect.element(page.save).toBeDisabled()
  await expect.element(page.getByRole('button', { name: '停用' })).toBeDisabled()
  // What was typed has to survive the notice, so that it can still be copied or taken up again.
  await expect.element(page.getByRole('textbox', { name: '类型名' })).toHaveValue('我的')
})

// The last column is how many PATCH requests may go out: one if the list comes back with the kind
// as the editor opened it, none if its name has become another.
test.each([
  ['is saved', stored, 1],
  ['is not saved over what somebody else has just made of it', { ...stored, name: '对外付款' }, 0],
])('while the kinds are being read again, a change %s', async (_, newest, times) => {
  const request = 'PATCH /app/oa/types/t1'
  const { away, done, office, save, ...page } = await edit({ [request]: {} })
  await page.getByRole('textbox', { name: '类型名' }).fill('付款申请')
  // Holds the list back, so that the save happens while it is still loading.
  const late = heldReply<object>()
  office.replies[types] = () => late.reply
  office.count(types)
  office.tellOa({ event: 'org', org: 'o1' })
  // The click must wait for this request. Only while the list is loading does a save read it to
  // the end and compare the kind with the one that was opened.
  await expect.poll(() => office.count(types)).toBe(1)
  await save.click()
  const goElsewhere = vi.fn()
  // Asked while the save still waits for the list, so its outcome is open at this moment.
  askBefore(away.all, goElsewhere)
  // Lets the save go on. With the other name it ends with an empty reason, because the editor's
  // own notice already explains it.
  late.give({ types: [newest] })
  if (times > 0) await vi.waitFor(() => expect(done).toHaveBeenCalledOnce())
  else await expect.element(page.getByText(/^类型或管理权限已变化/)).toBeVisible()
  // Whoever is led away meanwhile reads first why it isn't saved.
  expect(goElsewhere).not.toHaveBeenCalled()
  // For the changed kind this is 0: the refusal comes before the request, not from its answer.
  expect(office.count(request)).toBe(times)
})

/**
 * Known content stays beside the unknown entry, so a kind is refused even if just one part of it
 * can't be read.
 */
const [payee] = stored.fields
const withField = (field: object) => ({ fields: [payee, field] })
/**
 * Adds a step after the existing one and keeps the copies and rules of the flow.
 */
const withStep = (step: object) => ({ flow: { ...stored.flow, steps: [...stored.flow.steps, step] } })
// A save sends the whole lists of fields, steps and roles. Whatever was dropped in reading would
// therefore be deleted by it, at whichever level it stood: field, column, formula, mode, approver
// or role.
test.each([
  ['a field', withField({ key: 'sign', label: '签名', kind: 'signature' })],
  [
    'a column',
    withField({ key: 'rows', kind: 'group', fields: [payee, { key: 'sign', kind: 'signature' }] }),
  ],
  ['a formula', withField({ key: 'mean', kind: 'computed', formula: { op: 'mean', sources: ['a'] } })],
  ['an order of approvers', withStep({ approvers: [{ username: 'zhou' }], mode: 'sequence' })],
  ['an approver', withStep({ approvers: [{ username: 'zhou' }, { post: 'cashier' }], mode: 'any' })],
  ['a role', { visibility: { ...stored.visibility, roles: ['member', 'auditor'] } }],
])('a kind with %s that this app doesn’t know isn’t saved without it', async (_, more) => {
  // The unknown content is there when the editor opens, so saving must be off before anything is
  // changed.
  const page = await edit({ [types]: { types: [{ ...stored, ...more }] } })
  await expect.element(page.getByText(/^这个类型里有当前版本不认识的内容/)).toBeVisible()
  await expect.element(page.save).toBeDisabled()
})

test('what was designed is there again after a reload', async () => {
  // Nothing is saved here; the page just goes away with an added field in it.
  const first = await edit({})
  await first.getByRole('button', { name: '添加字段' }).click()
  await first.name('金额', 'amount')
  await first.choose('字段类型', '计算')
  await first.choose('计算方式', '金额大写')
  await first.unmount()
  // This office is built anew and again lists the kind without the field, so 金额 can come only from
  // the kept design.
  const second = await edit({})
  await expect.element(second.getByRole('textbox', { name: '显示名' }).last()).toHaveValue('金额')
  await expect.element(second.getByRole('group', { name: '计算方式' })).toHaveTextContent('金额大写')
  await second.unmount()
})

test('a new kind that was made before the app was killed isn’t made once more', async () => {
  // Yields the same body as a draft with nothing but this name, which is how it is recognised
  // without knowing its id.
  const made = { id: 't9', name: '采购', fields: [], flow: { steps: [], cc: [] } }
  const page = await edit({ [types]: { types: [made] }, 'POST /app/oa/orgs/o1/types': 409 }, true)
  await page.getByRole('textbox', { name: '类型名' }).fill('采购')
  await page.save.click()
  await vi.waitFor(() => expect(page.done).toHaveBeenCalledOnce())
  // `done` alone would prove little: a 409 also leads to a look at the list, where the kind is
  // found. Only the count shows that no request was made.
  expect(page.office.count('POST /app/oa/orgs/o1/types')).toBe(0)
})

test('a kind that a browser asks twice to take out of use is out of use', async () => {
  const { organisation, replies, stop } = await load('admin')
  stop()
  // Taken before the list is emptied, as the second attempt needs the kind too.
  const [type] = organisation.snapshot().types
  const disable = () => disableApprovalType(organisation, type!)
  // No reply is set for DELETE, so it gets 404. The kind is still listed, and so the 404 counts as
  // a failure.
  expect(await disable()).toBe('HTTP 404')
  replies[types] = { types: [] }
  // The same 404 now counts as success, because the list no longer has the kind.
  expect(await disable()).toBe(undefined)
})

test('nothing counts as saved when the sign-in ends meanwhile', async () => {
  const { give, reply } = heldReply<object>()
  // Held back so that the sign-in can end while the change is on its way.
  const page = await edit({ 'PATCH /app/oa/types/t1': () => reply })
  await page.getByRole('textbox', { name: '类型名' }).fill('付款申请')
  await page.save.click()
  // Without this wait the sign-in might end before the request is made, which would be another
  // case.
  await vi.waitFor(() => expect(page.office.count('PATCH /app/oa/types/t1')).toBe(1))
  endGeneration()
  give({})
  // The button comes back once the attempt is over; only then does it mean something that `done`
  // wasn't called.
  await expect.element(page.save).toBeEnabled()
  expect(page.done).not.toHaveBeenCalled()
})

// Goes through the whole view, because the editor has to be left and opened again for the kept
// design to meet the newer kind.
test('whoever changes a kind that others change too keeps what they wrote, beside what is new', async () => {
  const bodies = vi.fn((_: unknown) => ({}))
  const office = await load('admin', { 'PATCH /app/oa/types/t1': bodies })
  const nothing = () => {}
  const props = { organisation: office.organisation, say: nothing, onBack: nothing, onView: nothing }
  const page = await render(
    <div style={{ height: 800 }}>
      <OaApprovalsView view="types" {...props} />
    </div>,
  )
  office.stop()
  await page.getByRole('button', { name: /^付款/ }).click()
  await page.getByRole('textbox', { name: '类型名' }).fill('付款申请')
  // Going back with a changed name brings up a question, and cancelling it stays in the editor.
  dispatchBack()
  await page.getByRole('alertdialog').getByRole('button', { name: '取消' }).click()

  const bank = { key: 'bank', label: '开户行', kind: 'text', required: true }
  // Others change both the name and the fields, while here only the name was changed. So the name
  // is in conflict and the fields are not.
  office.replies[types] = { types: [{ ...stored, name: '对外付款', fields: [bank] }] }
  office.tellOa({ event: 'org', org: 'o1' })
  // The notice lists the newer name and field, so they can be compared with what was typed.
  await expect.element(page.getByRole('alert')).toHaveTextContent(/返回刷新。对外付款开户行 \(文本\)/)
  dispatchBack()
  await page.getByRole('button', { name: /^对外付款/ }).click()
  await expect.element(page.getByRole('status')).toHaveTextContent(/仍在表单里.*对外付款/)
  // The typed name wins over 对外付款, which the status line still mentions.
  await expect.element(page.getByRole('textbox', { name: '类型名' })).toHaveValue('付款申请')
  await page.getByRole('button', { name: '保存', exact: true }).click()
  await vi.waitFor(() => expect(bodies).toHaveBeenCalledOnce())
  // The two changes end up in one body: the name from this editor, the field `bank` from the
  // others.
  expect(bodies.mock.calls[0]).toMatchObject([{ name: '付款申请', fields: [bank] }])
})

test('kinds that come only now, after an outage, aren’t said to have been added', async () => {
  // Fills the list and still answers 502, as when the templates were added but the answer got
  // lost. It may refer to `office` before that is declared, since it runs only on the click.
  const seed = () => {
    office.replies[types] = { types: [stored] }
    return 502
  }
  const replies = { [types]: 503, 'POST /app/oa/orgs/o1/seed-types': seed }
  // Made without `load`, which would wait in vain for a kind while the list answers 503.
  const office = testOffice({ members, myRole: 'admin' }, replies)
  const [say, nothing] = [vi.fn(), () => {}]
  const props = { organisation: office.organisation, say, onBack: nothing, onView: nothing }
  const page = await render(
    <div style={{ height: 800 }}>
      <OaApprovalsView view="types" {...props} />
    </div>,
  )
  await expect.element(page.getByRole('alert')).toBeVisible()
  await page.getByRole('button', { name: '补齐内置模板' }).click()
  // Since the list had never been read before, it can't be told which kinds are new, so the error
  // is all that is said.
  await vi.waitFor(() => expect(say.mock.calls).toEqual([['HTTP 502']]))
})

test('who is no admin sees the kinds and can open none of them', async () => {
  const { organisation } = await load('member')
  // Handed over on purpose: even with the means to create kinds, a member gets no button for it.
  const design = { create: () => {}, seed: () => {}, isSeeding: false }
  const page = await render(
    <ApprovalTypeList organisation={organisation} select={() => {}} design={design} />,
  )
  await expect.element(page.getByText('查看模式 —— 配置审批类型是管理员的事')).toBeVisible()
  await expect.element(page.getByText('付款')).toBeVisible()
  await expect.element(page.getByRole('button', { name: /付款|新建类型/ })).not.toBeInTheDocument()
  // The stored kind is filed under 财务, so this filter leaves nothing.
  await page.getByRole('button', { name: '假勤' }).click()
  await expect.element(page.getByText('还没有审批类型')).toBeVisible()
})

// Neither case lists a kind, so the role alone decides whether the button is there.
test.each([
  ['an admin is led on to design one', 'admin', true],
  ['a member is not', 'member', false],
])('where there is no kind yet, %s', async (_, role, isLed) => {
  const { organisation } = testOffice({ members, myRole: role })
  const configure = vi.fn()
  const page = await render(
    <ApprovalTypeList organisation={organisation} select={() => {}} configure={configure} />,
  )
  await expect.element(page.getByText('还没有审批类型')).toBeVisible()
  // The role is known only with the details. Without this wait the member's case would pass before
  // the button had a chance to appear.
  await vi.waitFor(() => expect(organisation.snapshot().detail.isReady).toBe(true))
  const button = page.getByRole('button', { name: '配置审批' })
  // `elements()` looks once and doesn't retry, unlike the expectations on locators above.
  expect(button.elements()).toHaveLength(isLed ? 1 : 0)
  if (!isLed) return
  await button.click()
  expect(configure).toHaveBeenCalledOnce()
})

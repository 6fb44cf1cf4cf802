/*
 * Drives the approval form in a browser against a simulated office whose replies are keyed by
 * request. Each test goes through `open`, which waits for the organisation's types, opens the
 * first in a page stack and returns the rendered page together with the office, the open pages and
 * the `done` spy. Tests then change `office.replies`, push events with `tellOa` or hold replies
 * back, so that they decide when and in which order answers arrive.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { oaOrgStoreFor } from '#people/organisations/OaOrgStore.ts'
import { heldReply } from '#relay/testRelay.ts'
import { OpenPages } from '#ui/panes/OpenPages.ts'
import { PageStack } from '#ui/panes/PageStack.tsx'
import type { OaApprovalType } from '../../approvalType.ts'
import { testOffice } from '../../testOffice.ts'
import { ApprovalSubmitForm } from './ApprovalSubmitForm.tsx'

const field = (key: string, label: string, kind: string, more = {}) => ({ key, label, kind, ...more })
/**
 * The group is required and so is 类别 within it, so a claim can be refused twice over: first for
 * having no rows, then for a row without a category. `total` adds up `cost` over the rows.
 */
const type = {
  id: 't1',
  name: '报销',
  fields: [
    field('amount', '金额', 'number'),
    field('items', '明细组', 'group', {
      required: true,
      fields: [
        field('what', '类别', 'select', { options: ['交通', '住宿'], required: true }),
        field('cost', '费用', 'number'),
      ],
    }),
    field('total', '合计', 'computed', { formula: { op: 'sum', group: 'items', sources: ['cost'] } }),
    field('claims', '关联报销', 'link', { linkType: 't2' }),
  ],
  flow: { steps: [{ approvers: [{ username: 'zhou', realName: '周敏' }], mode: 'all' }], cc: [] },
  capabilities: { approvalLinks: true },
}
/**
 * Method and path together are the key of a reply; passing the same key to `open` replaces the
 * default there.
 */
const types = 'GET /app/oa/orgs/o1/types'
const create = 'POST /app/oa/approvals'

// Every test opens type `t1` of organisation `o1`, so whatever is stored for these would carry
// over into the next test.
beforeEach(() => localStorage.clear())

async function open(replies: Parameters<typeof testOffice>[1] = {}) {
  const office = testOffice(
    {},
    { [types]: { types: [type] }, 'GET /app/oa/approvals': { approvals: [] }, ...replies },
  )
  const { organisation } = office
  // Held from before the first load until the form has rendered, so that the organisation has a
  // listener during the whole wait.
  const stop = organisation.subscribe(() => {})
  await vi.waitFor(() => expect(organisation.snapshot().types).toHaveLength(1))
  const done = vi.fn()
  const pages = new OpenPages<OaApprovalType>(({ id }) => id)
  // Reads the snapshot at each call, so choosing again after a change opens the type as it is by
  // then.
  const choose = () => pages.open(organisation.snapshot().types[0]!)
  choose()
  const page = await render(
    <div style={{ display: 'flex', height: 800 }}>
      <PageStack
        list={null}
        pages={pages}
        render={(type, back) => (
          <ApprovalSubmitForm organisation={organisation} type={type} close={back} done={done} />
        )}
      />
    </div>,
  )
  stop()
  return Object.assign(page, {
    office,
    pages,
    choose,
    done,
    submit: page.getByRole('button', { name: '提交' }),
  })
}

test('a claim is filled in, computed while it is typed, and filed once', async () => {
  // A reply may be a function of the request's body, so the calls of this spy are the claims that
  // were filed.
  const bodies = vi.fn((_: unknown) => ({}))
  const page = await open({ [create]: bodies })
  // The type sets no limits for its group, yet the refusal names 1–20 rows: that range applies by
  // default.
  await page.submit.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('明细组: 需要 1–20 行有效明细')
  await page.getByRole('button', { name: '增加明细' }).click()
  await page.getByRole('textbox', { name: '费用' }).fill('12.5')
  await expect.element(page.getByRole('status').getByText('12.5')).toBeVisible()
  await page.getByRole('textbox', { name: '金额' }).fill('12.5')
  // The amount is also spelled out in Chinese capitals: 12.5 is twelve yuan and five jiao.
  await expect.element(page.getByText('人民币壹拾贰元伍角')).toBeVisible()
  await page.submit.click()
  // The message gives the group, the row counted from one, and the field.
  await expect.element(page.getByRole('alert')).toHaveTextContent('明细组 1 · 类别: 是必填项')
  await page.getByRole('group', { name: '类别' }).getByRole('button').click()
  await page.getByRole('dialog').getByRole('button', { name: '住宿' }).click()
  // Two quick clicks must make one request; a second would show up in both `done` and `bodies`.
  await userEvent.dblClick(page.submit)
  await vi.waitFor(() => expect(page.done).toHaveBeenCalledOnce())
  const items = [{ what: '住宿', cost: '12.5' }]
  // Numbers travel as the text that was typed, an untouched link field as an empty list, and the
  // computed total is not sent.
  expect(bodies.mock.calls).toEqual([
    [{ org: 'o1', type: 't1', form: { amount: '12.5', items, claims: [] } }],
  ])
})

test('the wheels for an end open at its start', async () => {
  const fields = [
    field('start', '开始', 'datetime'),
    field('end', '结束', 'datetime'),
    field('length', '时长', 'computed', { formula: { op: 'duration_minutes', start: 'start', end: 'end' } }),
  ]
  const page = await open({ [types]: { types: [{ ...type, fields }] } })
  const button = (name: string) => page.getByRole('group', { name }).getByRole('button')
  const confirm = page.getByRole('dialog').getByRole('button', { name: '确定' })
  await button('开始').click()
  // One step down makes the start differ from what the wheels offer by themselves; otherwise an
  // end confirmed untouched would prove nothing.
  page.getByRole('listbox', { name: '选择小时' }).element().focus()
  await userEvent.keyboard('{ArrowDown}')
  await confirm.click()
  await expect.element(button('开始')).toHaveTextContent('10:00')
  await button('结束').click()
  await confirm.click()
  await expect.element(button('结束')).toHaveTextContent('10:00')
  // Start and end are both 10:00 now, and a length of zero is refused: the end has to be strictly
  // later.
  await expect.element(page.getByRole('status')).toHaveTextContent('结束必须晚于开始')
})

test('what was typed is dropped when that is agreed to, and goes over into the form that somebody else has changed', async () => {
  const page = await open()
  const [amount, back] = [
    page.getByRole('textbox', { name: '金额' }),
    page.getByRole('button', { name: '返回' }),
  ]
  const question = page.getByRole('alertdialog', { name: '放弃未保存的审批内容？' })
  await amount.fill('7')
  await back.click()
  await question.getByRole('button', { name: '取消' }).click()
  await expect.element(amount).toHaveValue('7')

  const [first, ...others] = type.fields
  // Only the label changes; the type's id and the key `amount` stay, so the 7 still has a field to
  // go to. The reply has to be in place before the event makes the office ask again.
  page.office.replies[types] = { types: [{ ...type, fields: [{ ...first, label: '总额' }, ...others] }] }
  page.office.tellOa({ event: 'org', org: 'o1' })
  await expect.element(page.getByText('审批类型已变化，请保留输入后重新选择。')).toBeVisible()
  await expect.element(page.submit).toBeDisabled()
  // No question comes up this time: the page closes at once, because the input is kept for the
  // changed form.
  await back.click()
  await expect.poll(() => page.pages.snapshot().open).toEqual([])
  page.choose()
  await expect.element(page.getByRole('textbox', { name: '总额' })).toHaveValue('7')
  await expect.element(page.submit).toBeEnabled()

  await page.getByRole('button', { name: '更换审批类型' }).click()
  await question.getByRole('button', { name: '放弃' }).click()
  await expect.poll(() => page.pages.snapshot().open).toEqual([])
  page.choose()
  await expect.element(page.getByRole('textbox', { name: '总额' })).toHaveValue('')
})

test('a search for approvals to link shows the results of its last text; those that are chosen fill in the amount', async () => {
  // The first two requests hang and later ones answer BX-3 at once, so the last text has its
  // results before the earlier ones do.
  const held = [heldReply<object>(), heldReply<object>()]
  const found = (sn: string) => ({ approvals: [{ id: sn, sn, title: '差旅', remaining: 100.1 }] })
  let asked = 0
  const page = await open({ 'GET /app/oa/approvals/linkable': () => held[asked++]?.reply ?? found('BX-3') })
  await page.getByRole('group', { name: '关联报销' }).getByRole('button').click()
  await page.getByRole('searchbox').fill('a')
  await page.getByRole('searchbox').fill('ab')
  const row = page.getByRole('dialog').getByRole('button', { name: /BX-3 · 差旅/ })
  await expect.element(row).toHaveTextContent('剩余额度 ¥100.10')
  // These answers come late, with BX-3 already on show, and must not replace it.
  held[0]!.give(found('BX-1'))
  held[1]!.give(found('BX-2'))
  await row.click()
  await expect.element(page.getByRole('button', { name: 'BX-3 · 移除' })).toBeVisible()
  await expect.element(page.getByText(/BX-[12]/)).not.toBeInTheDocument()
  await page.getByRole('button', { name: '完成' }).click()
  // The remaining 100.1 is shown as ¥100.10 but filled in without padding.
  await expect.element(page.getByRole('textbox', { name: '金额' })).toHaveValue('100.1')
})

test('approvals to link stay in sight while those after them are asked for again', async () => {
  const linkable = 'GET /app/oa/approvals/linkable'
  const first = [{ id: 'a', sn: 'BX-1', title: '差旅', remaining: 1 }]
  const page = await open({ [linkable]: { approvals: first, more: true } })
  await page.getByRole('group', { name: '关联报销' }).getByRole('button').click()
  const row = page.getByRole('button', { name: /BX-1/ })
  await expect.element(row).toBeVisible()
  page.office.replies[linkable] = 503
  await page.getByRole('button', { name: '加载更多' }).click()
  // Holding the reply keeps the retry under way long enough to see that the first row has not
  // gone.
  const held = heldReply<object>()
  page.office.replies[linkable] = () => held.reply
  await page.getByRole('button', { name: '重试' }).click()
  await expect.element(row).toBeVisible()
  held.give({ approvals: [{ id: 'b', sn: 'BX-2', title: '差旅', remaining: 1 }] })
  await expect.element(page.getByRole('button', { name: /BX-2/ })).toBeVisible()
  await expect.element(row).toBeVisible()
})

const [me, zhou] = [{ username: 'Me' }, { username: 'zhou' }]
// Whoever files is offered only if no other person is left. AI colleagues and deleted members do
// not count as such, though an AI colleague can still be chosen and a deleted member cannot.
test.each([
  ['nobody is offered who files the claim', [me, zhou], ['zhou']],
  ['whoever works there alone decides themselves', [me], ['Me']],
  ['so does who has AI colleagues only', [me, { username: '小满', agent: true }], ['Me', '小满 AI']],
  ['so does who stayed when the others left', [me, { ...zhou, deleted: true }], ['Me']],
])('to decide about it %s', async (_, members, offered) => {
  // The flow has no steps, so the approvers are left for the user to choose.
  const page = await open({
    [types]: { types: [{ ...type, flow: { steps: [], cc: [] } }] },
    'GET /app/oa/orgs/o1': { members, departments: [] },
  })
  await page.getByRole('button', { name: /^审批人/ }).click()
  const choices = page.getByRole('dialog').getByRole('button', { name: /^(?:Me|zhou|小满 AI)$/ })
  await expect.poll(() => choices.elements().map((element) => element.textContent)).toEqual(offered)
})

test('a form can be filed again as soon as the relay answers again', async () => {
  const page = await open()
  const { organisation, replies } = page.office
  const detail = 'GET /app/oa/orgs/o1'
  // The working reply is kept so that it can be put back after the 502.
  const known = replies[detail]!
  replies[detail] = 502
  page.office.tellOa({ event: 'update', org: 'o1' })
  await expect.element(page.submit).toBeDisabled()
  replies[detail] = known
  // Asks again without an event and without reopening the form, which has to recover in place.
  await oaOrgStoreFor(organisation.ctl).refresh()
  await expect.element(page.submit).toBeEnabled()
})

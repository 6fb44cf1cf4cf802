/*
 * Takes screenshots of the list of types, with and without its design controls, of the submit form
 * and of the type editor, in three combinations of theme, language and viewport. Each run makes
 * its own office, waits for its data, then mounts and unmounts one screen after another. The
 * pictures are not compared with anything; a run fails when a step cannot be carried out.
 */
import { test, vi } from 'vitest'
import { page as browser } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { prepareEnglish, setLocale } from '#i18n/locale.ts'
import { testOffice } from '../testOffice.ts'
import { ApprovalTypeEditor } from './designer/ApprovalTypeEditor.tsx'
import { ApprovalTypeList } from './designer/ApprovalTypeList.tsx'
import { ApprovalSubmitForm } from './submit/ApprovalSubmitForm.tsx'

/**
 * Fields are required unless `more` says otherwise, as it is spread last.
 */
const field = (key: string, label: string, kind: string, more = {}) => ({ key, label, kind, required: true, ...more })
const p = (username: string, realName: string) => ({ username, realName })
/**
 * The first type mixes many kinds of field with both modes of approval; the second is there for
 * its `links` field to point to. Its visibility names `zhou` and `gone`, who are not among the
 * members `u0` to `u3`.
 */
const types = [
  {
    id: 't1', name: '差旅报销', icon: '🧾', category: '财务',
    fields: [
      field('purpose', '事由', 'text'),
      field('dept', '费用归属', 'select', { options: ['客户成功部', '产品部'] }),
      field('day', '出差日期', 'date'),
      field('links', '关联出差申请', 'link', { linkType: 't2', required: false }),
      field('amount', '报销金额', 'number'),
      field('photos', '发票', 'image'),
      field('back', '返程时间', 'datetime', { required: false }),
      field('items', '费用明细', 'group', { minItems: 1, maxItems: 20, fields: [field('what', '项目', 'select', { options: ['高铁', '住宿'] }), field('cost', '金额', 'number'), field('r', '发票', 'image', { required: false })] }),
      field('total', '合计', 'computed', { required: false, formula: { op: 'sum', group: 'items', sources: ['cost'] } }),
    ],
    flow: { steps: [{ approvers: [p('$dept_leader', '')], mode: 'all' }, { approvers: [p('a', '周以宁'), p('b', '许知远')], mode: 'any' }], cc: [p('c', '何序')] },
    capabilities: { iconUpdate: true, approvalFormV2: true, approvalLinks: true, flowPreview: true },
    visibility: { all: false, members: [p('zhou', ''), p('gone', '')], departments: ['d1'], roles: [] },
  },
  { id: 't2', name: '出差', icon: '', category: '假勤', fields: [], flow: { steps: [], cc: [] }, capabilities: {} },
]
const members = ['周敏', '叶知秋', '林夏', '陈晨'].map((realName, at) => ({ memberId: `m${at}`, username: `u${at}`, realName, role: 'member' }))
const detail = { members, departments: [{ id: 'd1', name: '产品部' }], myRole: 'admin' }
const office = () => testOffice(detail, { 'GET /app/oa/orgs/o1/types': { types, capabilities: {} }, 'GET /app/oa/approvals/linkable': { approvals: [{ id: 'x', sn: 'CC-20250609-02', title: '上海客户验收', remaining: 500 }, { id: 'y', sn: 'CC-20250609-03', title: '北京', remaining: null }] } })
const shoot = (name: string) => browser.screenshot({ path: `/work/main/node_modules/.pb-forms/${name}.png` })
/**
 * The box scrolls rather than the document, which is why the test moves `scrollTop` of `#box`.
 */
const box = { height: '100vh', overflow: 'auto', background: 'var(--bg-soft)' }

test.each([['light', 'zh', 390, 844], ['dark', 'en', 390, 844], ['light', 'en', 1024, 768]] as const)('%s %s %d', async (theme, locale, width, height) => {
  await prepareEnglish()
  setLocale(locale)
  // The attribute sits on the document and outlasts a run, so the light run after the dark one has
  // to remove it.
  if (theme === 'dark') document.documentElement.dataset.theme = 'dark'
  else delete document.documentElement.dataset.theme
  await browser.viewport(width, height)
  const o = office()
  o.organisation.subscribe(() => {})
  // `waitFor` tries again as long as its callback throws, so this holds until both the types and
  // the details are there.
  await vi.waitFor(() => { if (!o.organisation.snapshot().typeList.isReady || !o.organisation.snapshot().detail.isReady) throw new Error('wait') })
  const [type] = o.organisation.snapshot().types
  const tag = `${theme}-${locale}-${width}`
  let page = await render(<div style={box}><ApprovalTypeList organisation={o.organisation} select={() => {}} /></div>)
  await shoot(`list-${tag}`)
  await page.unmount()
  page = await render(<div style={box}><ApprovalTypeList organisation={o.organisation} select={() => {}} design={{ create() {}, seed() {}, isSeeding: false }} /></div>)
  await shoot(`design-list-${tag}`)
  await page.unmount()
  page = await render(<div id="box" style={box}><ApprovalSubmitForm organisation={o.organisation} type={type!} close={() => {}} done={() => {}} /></div>)
  await shoot(`form-${tag}`)
  const scroller = document.querySelector('#box')!
  await page.getByRole('button', { name: /增加明细|Add item/ }).click()
  // Required fields are still empty, so the next picture is of a form that has been refused.
  await page.getByRole('button', { name: /^(提交|Submit)$/ }).click()
  // The browser cuts this down to the furthest offset there is.
  scroller.scrollTop = 99999
  await shoot(`form-end-${tag}`)
  await page.getByRole('button', { name: /选择关联申请|Select linked/ }).click()
  // A fixed pause for the dialog to settle; nothing checks that its list has arrived.
  await new Promise((r) => setTimeout(r, 500))
  await shoot(`links-${tag}`)
  await page.unmount()
  page = await render(<div id="box" style={box}><ApprovalTypeEditor organisation={o.organisation} initial={type!} close={() => {}} done={() => {}} /></div>)
  await shoot(`editor-${tag}`)
  const s2 = document.querySelector('#box')!
  // Each step is 220 pixels short of the viewport, so neighbouring pictures overlap: at a height
  // of 844 the offsets are 624, 1248 and so on. Past the end the offset stays put and pictures
  // repeat.
  for (let i = 1; i < 9; i++) { s2.scrollTop = i * (height - 220); await shoot(`editor-${tag}-${i}`) }
  await page.unmount()
})

import { test } from 'vitest'
import { page as browser } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { applyTheme } from '#ui/theme/themes.ts'
import { testRelay } from '../results/detail/testRelay.ts'
import { TaskPanel } from './TaskPanel.tsx'

const out = './__screenshots__/tasks/'
const ai = (id: string) => ({ kind: 'ai', id })
const run = async (name: string, w: number, h: number, locale: 'zh' | 'en', theme: string) => {
  setLocale(locale)
  applyTheme(theme as never)
  await browser.viewport(w, h)
  const relay = testRelay()
  Object.assign(relay.workbench.signIn.ctl, { onLinkRestored: () => () => {}, httpAuth: () => null, onChange: () => () => {} })
  relay.answers.participants = () => ({
    participants: [
      { kind: 'ai', id: 'c1', name: '小舟' },
      { kind: 'ai', id: 'c2', name: '阿栗' },
      { kind: 'human', id: 'p1', name: 'heqing' },
      { kind: 'bot', id: 'b1', name: 'guanwang' },
    ],
  })
  const open = [
    { id: 'wb-1', text: '核对三家店的备货清单，缺的列给采购', assignee: ai('c1'), work: { id: 'w', state: 'running', batch: { id: 'b', total: 3, index: 2 } } },
    { id: 'wb-2', text: '城西店门口的易拉宝换成周年庆的，旧的收回仓库', assignee: { kind: 'human', id: 'p1' }, attachments: [{ fileId: 'a', name: 'a.png', kind: 'image', size: 1 }, { fileId: 'b', name: 'b.png', kind: 'image', size: 1 }] },
    { id: 'wb-3', text: '给供应商发第二批礼袋的订单，交货日写 6 月 17 日', assignee: ai('c2'), work: { id: 'w', state: 'awaiting' } },
    { id: 'wb-4', text: '周年庆三天的排班，每家店先出一版', deliverables: [{ resultId: 'r', title: '排班表初稿.xlsx', kind: 'file' }], assignments: [{ assignee: ai('c1'), done: true }, { assignee: ai('c2'), done: true }, { assignee: { kind: 'human', id: 'p1' } }] },
    { id: 'wb-5', text: '活动当天的背景音乐，挑一份两小时的。'.repeat(8) },
  ]
  const done = [
    { id: 'wb-6', text: '订帐篷', done: true, createdAt: Date.now(), assignee: ai('c1') },
    { id: 'wb-7', text: '', done: true, createdAt: 1e12, attachments: [{ fileId: 'a', name: 'a.pdf', kind: 'file', size: 1 }] },
  ]
  relay.answers.undefined = ({ state }) => ({
    conv: 'g:1',
    members: [{ username: 'heqing' }, { username: 'guanwang' }],
    agents: [{ colleagueId: 'c1', name: '小舟' }, { colleagueId: 'c2', name: '阿栗' }],
    tasks: state === 'done' ? done : open,
    workingIds: [],
  })
  const screen = await render(
    <div style={{ height: h - 60, marginTop: 60, background: 'var(--raised)' }}>
      <TaskPanel workbench={relay.workbench} />
    </div>,
  )
  const shot = async (part: string) => {
    await new Promise((done) => setTimeout(done, 450))
    await browser.screenshot({ path: `${out}${name}-${part}.png` })
  }
  const tap = (zh: string, en: string) => screen.getByRole('button', { name: locale === 'zh' ? zh : en }).first().click()
  await new Promise((done) => setTimeout(done, 600))
  await shot('todo')
  await screen.getByRole('textbox').first().fill('@小舟 把周报发给何青，再问 @阿栗 要照片')
  await tap('添加', 'Add')
  await shot('create')
  await tap('取消', 'Cancel')
  await tap('批量委派', 'Batch delegate')
  await tap('全选', 'Select all')
  await shot('batch')
  await tap('指定 AI 同事', 'Choose AI')
  await shot('delegate')
  await tap('关闭', 'Close')
  await screen.getByRole('radio').nth(2).click({ force: true })
  await shot('done')
  await screen.getByRole('radio').nth(0).click({ force: true })
  await shot('running')
}
test('zh', () => run('zh', 390, 844, 'zh', 'lark'), 60000)
test('en', () => run('en', 1024, 768, 'en', 'dark'), 60000)

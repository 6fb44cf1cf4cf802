/*
 * Runs the whole pane in a browser against a test office whose replies are set by request. The
 * tests follow what a user sees and count the requests behind it: when a text counts as read, what
 * happens to drafts that others overtake, and how a sending ends whose answer was lost. Replies
 * are swapped in the middle of a test, and `tellOa` or `restoreLink` then makes the pane read its
 * list again.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { heldReply } from '#relay/testRelay.ts'
import { testOffice } from '../testOffice.ts'
import { AnnouncementsPane } from './AnnouncementsPane.tsx'

setLocale('zh')

// Clears what an earlier test stored, so that no draft is carried over.
beforeEach(() => localStorage.clear())

const now = Date.now()
/**
 * An unread row that the user may manage; `fields` replaces single values. The sixty lines make an
 * unfolded text far higher than the box it is shown in.
 */
const announcement = (id: string, fields: object = {}) => ({
  id,
  title: `第 ${id} 条`,
  body: '正文\n'.repeat(60),
  author: { username: 'zhou', realName: '周敏' },
  createdAt: now,
  updatedAt: now,
  readByMe: false,
  readCount: 1,
  total: 3,
  canManage: true,
  ...fields,
})

async function open(rows: object[], role = 'admin') {
  const list = 'GET /app/oa/orgs/o1/announcements'
  const office = testOffice({ myRole: role }, { [list]: { announcements: rows, more: false } })
  const props = { organisation: office.organisation, say: vi.fn(), onBack: vi.fn(), onView: vi.fn() }
  // The low box scrolls, so that later rows are really out of sight.
  await render(
    <div style={{ height: 300, overflow: 'auto' }}>
      <AnnouncementsPane {...props} />
    </div>,
  )
  return { ...office, ...props }
}

const button = (name: string | RegExp) => page.getByRole('button', { name })

test('an announcement counts as read when its text was on screen, and a refusal waits for the user', async () => {
  const read = 'POST /app/oa/announcements/1/read'
  // The second has no `readByMe`, which must not count as unread.
  const { count, replies } = await open([announcement('1'), announcement('2', { readByMe: undefined })])
  await expect.element(page.getByText('未读')).toBeVisible()
  // Being listed isn't being read: the text is still folded.
  expect(count(read)).toBe(0)
  await button(/第 1 条/).click()
  await expect.element(page.getByText('已读记录失败，请重试')).toBeInTheDocument()
  // `count` tells the requests since it was last asked, which is why the same 1 is expected again
  // at the end.
  expect(count(read)).toBe(1)
  replies[read] = {}
  await button('重试').click()
  // The list still answers `readByMe: false` after the reload, so this holds through the board's
  // own memory of what was read.
  await expect.element(page.getByText('未读')).not.toBeInTheDocument()
  await button(/第 2 条/).click()
  // This one is from the retry; unfolding the second announcement has added none.
  expect(count(read)).toBe(1)
})

test('an announcement that was noted as read though the answer got lost isn’t said to be unread for ever', async () => {
  const { replies, restoreLink } = await open([announcement('1')])
  const trouble = page.getByText('已读记录失败，请重试')
  await button(/第 1 条/).click()
  await expect.element(trouble).toBeInTheDocument()
  // The relay did note it, so the list now says read although the user was told of a failure.
  const rows = [announcement('1', { readByMe: true })]
  replies['GET /app/oa/orgs/o1/announcements'] = { announcements: rows, more: false }
  restoreLink()
  await expect.element(trouble).not.toBeInTheDocument()
})

test('a time that no calendar has costs only its own row', async () => {
  // 1e18 milliseconds lie beyond what a `Date` can hold. As `createdAt` that drops the row; as
  // `updatedAt` it is replaced by the creation time.
  await open([announcement('1', { createdAt: 1e18 }), announcement('2', { updatedAt: 1e18 })])
  await expect.element(button(/第 2 条/)).toBeVisible()
  await expect.element(button(/第 1 条/)).not.toBeInTheDocument()
})

test('a text that is out of sight or covered isn’t read until somebody can see it', async () => {
  const read = 'POST /app/oa/announcements/9/read'
  const rows = Array.from({ length: 10 }, (_, at) => announcement(`${at}`))
  const { count } = await open(rows)
  const title = button(/第 9 条/)
  await expect.element(title).toBeInTheDocument()
  // A real click would scroll the element into view first, and with it the text that has to stay
  // unseen.
  const tapUnseen = (element: Element) => element.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  // That nothing was sent can't be polled for, so the observer gets a while in which it could have
  // reported.
  const settle = () => new Promise((resolve) => setTimeout(resolve, 200))
  tapUnseen(title.element())
  await settle()
  expect(count(read)).toBe(0)
  // Opens the menu of the last row, so that a sheet covers the text before it is scrolled into
  // sight.
  tapUnseen(button('公告管理').last().element())
  title.element().scrollIntoView()
  await settle()
  expect(count(read)).toBe(0)
  await button('关闭').click()
  // Closing the sheet is enough: the text is watched anew and found in sight without another
  // scroll.
  await expect.poll(() => count(read)).toBe(1)
})

test('what is deleted is the one whose menu was opened, whichever is being read', async () => {
  const { count, replies, say } = await open([announcement('1'), announcement('2')])
  for (const id of ['1', '2']) replies[`DELETE /app/oa/announcements/${id}`] = {}
  // The second is unfolded while the menu of the first is used, so mixing up the two ids would
  // show.
  await button(/第 2 条/).click()
  await expect.element(button('公告管理').first()).toHaveAccessibleDescription(/第 1 条/)
  await button('公告管理').first().click()
  await button('删除公告').click()
  const question = page.getByRole('alertdialog', { name: /第 1 条/ })
  await question.getByRole('button', { name: '删除' }).click()
  await expect.poll(() => say.mock.calls).toEqual([['已删除']])
  expect(count('DELETE /app/oa/announcements/1')).toBe(1)
  // Folding is for the deleted one alone.
  await expect.element(button(/第 2 条/)).toHaveAttribute('aria-expanded', 'true')
})

test('an edit that somebody else overtook stays beside the new text, and can be saved over it once that was seen', async () => {
  const { replies, tellOa } = await open([announcement('1')])
  await button('公告管理').click()
  await button('编辑公告').click()
  await page.getByLabelText('标题').fill('我的标题')
  await expect.element(button('保存')).toBeEnabled()
  // Both the text and the time differ, as after an edit by somebody else.
  const changed = announcement('1', { body: '别人改的', updatedAt: now + 1 })
  replies['GET /app/oa/orgs/o1/announcements'] = { announcements: [changed], more: false }
  tellOa({ event: 'notice', org: 'o1' })
  await expect.element(page.getByText('公告已被更新，请保留草稿后重新打开编辑。')).toBeVisible()
  await expect.element(page.getByRole('dialog').getByText('别人改的')).toBeVisible()
  await expect.element(button('保存')).toBeDisabled()
  await expect.element(page.getByLabelText('标题')).toHaveValue('我的标题')

  // Closing now rebases the draft on the newer text without asking, which is why saving is
  // possible when it is opened again.
  await button('关闭').click()
  await button('公告管理').click()
  await button('编辑公告').click()
  await expect.element(page.getByLabelText('标题')).toHaveValue('我的标题')
  await expect.element(button('保存')).toBeEnabled()

  // As after a restart of an app that was killed before the answer.
  const body = announcement('1').body.trim()
  // The row as the save would have left it: the new title and the trimmed text, since trimming
  // takes the last line break away.
  const saved = announcement('1', { title: '我的标题', body, updatedAt: now + 2 })
  replies['GET /app/oa/orgs/o1/announcements'] = { announcements: [saved], more: false }
  tellOa({ event: 'notice', org: 'o1' })
  await expect.element(page.getByText('我的标题')).toBeInTheDocument()
  // No trouble was on show, so the arrival dropped the draft but left the sheet open. Closing it
  // raises no question.
  await button('关闭').click()
  await expect.element(page.getByLabelText('标题')).not.toBeInTheDocument()
})

test.each([
  ['a new one', '发布公告', '发布', 'POST /app/oa/orgs/o1/announcements'],
  ['a change', '编辑公告', '保存', 'PATCH /app/oa/announcements/1'],
])('%s whose end is open is left without a question, and its text stays', async (_, write, send, request) => {
  const { replies } = await open([announcement('1')])
  // Holds the answer back until `give`, so that the sheet can be tried while it is busy.
  const late = heldReply<number>()
  replies[request] = () => late.reply
  const openEditor = async () => {
    // A change is reached through the menu of its announcement, a new one directly.
    if (send === '保存') await button('公告管理').click()
    await button(write).click()
  }
  await openEditor()
  await page.getByLabelText('标题').fill('放假安排')
  // Enter in the title moves on to the text and doesn't send.
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByLabelText('正文')).toHaveFocus()
  await page.getByLabelText('正文').fill('周五下午休息')
  await page.getByRole('dialog').getByRole('button', { name: send }).click()
  await expect.element(button('保存中…')).toBeVisible()
  // Has no effect while busy; the trouble that follows is still shown in the same sheet.
  await button('关闭').click()
  late.give(502)
  await expect.element(page.getByText(/结果未确认，请关闭后刷新核实/)).toBeVisible()
  // This time it closes at once, as the outcome is unconfirmed and the draft is kept.
  await button('关闭').click()
  await expect.element(page.getByLabelText('正文')).not.toBeInTheDocument()
  await openEditor()
  await expect.element(page.getByLabelText('正文')).toHaveValue('周五下午休息')
  replies[request] = {}
  await page.getByRole('dialog').getByRole('button', { name: send }).click()
  await expect.element(page.getByLabelText('正文')).not.toBeInTheDocument()
  await openEditor()
  // After a success the draft is gone, so the editor starts from the row or from blank again.
  await expect.element(page.getByLabelText('正文')).not.toHaveValue('周五下午休息')
})

test.each([
  ['a new one is published', '发布', 'POST /app/oa/orgs/o1/announcements', {}, ''],
  ['a change is saved', '保存', 'PATCH /app/oa/announcements/1', {}, ''],
  [
    'a change is not saved over what somebody else has just written',
    '保存',
    'PATCH /app/oa/announcements/1',
    { body: '别人改的', updatedAt: now + 1 },
    '公告已被更新，请保留草稿后重新打开编辑。',
  ],
  [
    'a change is not sent by who may make none any more',
    '保存',
    'PATCH /app/oa/announcements/1',
    { canManage: false },
    '公告或管理权限已变化，请刷新后重试。',
  ],
])('while the list is being read again, %s', async (_, send, request, newer, refusal) => {
  const list = 'GET /app/oa/orgs/o1/announcements'
  const { count, replies, tellOa } = await open([announcement('1')])
  if (send === '保存') await button('公告管理').click()
  await button(send === '保存' ? '编辑公告' : '发布公告').click()
  await page.getByLabelText('标题').fill('我的标题')
  await page.getByLabelText('正文').fill('我的正文')
  const late = heldReply<object>()
  // The next reading of the list hangs, so that saving falls into the middle of it.
  replies[list] = () => late.reply
  replies[request] = {}
  // Called just to set the counter back, so that the poll below sees the new reading alone.
  count(list)
  tellOa({ event: 'notice', org: 'o1' })
  await expect.poll(() => count(list)).toBe(1)
  await page.getByRole('dialog').getByRole('button', { name: send }).click()
  // The list arrives after the save was pressed. A change waits for it in `maySave` and is judged
  // by the row it brings.
  late.give({ announcements: [announcement('1', newer)], more: false })
  if (refusal) await expect.element(page.getByText(refusal)).toBeVisible()
  else await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  // A refused change must not reach the relay at all.
  expect(count(request)).toBe(refusal ? 0 : 1)
})

test('an announcement that had seemed to fail is published once it is seen among the others', async () => {
  const list = 'GET /app/oa/orgs/o1/announcements'
  const { replies, restoreLink, say } = await open([])
  // From the sending on, the list fails as well, so nothing can tell whether the announcement got
  // through.
  replies['POST /app/oa/orgs/o1/announcements'] = () => {
    replies[list] = 503
    return 502
  }
  await button('发布公告').click()
  await page.getByLabelText('标题').fill('停电')
  await page.getByLabelText('正文').fill('周六')
  await page.getByRole('dialog').getByRole('button', { name: '发布' }).click()
  await expect.element(page.getByText(/结果未确认/)).toBeVisible()
  // The same words under the user's own account, which is how the draft is recognised among the
  // rows.
  const mine = { title: '停电', body: '周六', author: { username: 'me' }, createdAt: Date.now() }
  replies[list] = { announcements: [announcement('1', mine)], more: false }
  restoreLink()
  // As trouble was on show, the arrival finishes the sheet just like a sending that went well.
  await expect.poll(() => say.mock.calls).toEqual([['公告已发布，全员可见']])
})

/*
 * Drives the whole pane in a browser, from the list through the forms to the relay's answers,
 * which `testOffice` fakes by method and path. The tests follow what becomes of written text when
 * the page reloads, a recipient leaves, an answer is lost, or the report changes meanwhile.
 * Several of them change the replies while the pane is open and then send an event or restore the
 * link to make it read again.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { testOffice } from '../testOffice.ts'
import { WorkReportsPane } from './WorkReportsPane.tsx'

// The tests find buttons and messages by their Chinese texts, so the language has to be set before
// anything is drawn.
setLocale('zh')

// Drafts outlive the pane, so without this a test would begin with the text the one before it left
// behind.
beforeEach(() => localStorage.clear())

const people = (...names: string[]) => ({ members: names.map((username) => ({ username })) })
const button = (name: string | RegExp) => page.getByRole('button', { name })

/** The app as after its start. */
async function open(detail: object, replies: Parameters<typeof testOffice>[1] = {}) {
  // The given replies come after the defaults, so a test can replace the empty list of reports or
  // let a sending fail.
  const office = testOffice(detail, {
    'GET /app/oa/orgs/o1/reports': { reports: [] },
    'GET /app/oa/orgs/o1/report-prefs': { to: [] },
    'POST /app/oa/orgs/o1/report-prefs': {},
    ...replies,
  })
  const props = { organisation: office.organisation, say: vi.fn(), onBack: vi.fn(), onView: vi.fn() }
  const { unmount } = await render(
    <div style={{ height: 800 }}>
      <WorkReportsPane {...props} />
    </div>,
  )
  // Hands out the office along with the mocks, so a test can change `replies` or raise events
  // while the pane is on show.
  return { ...office, ...props, unmount }
}

test('a report outlives a reload, and one whose reader has left finds another', async () => {
  const first = await open(people('me', 'lin', 'song'))
  await button('写汇报').click()
  // The filter in the list behind has a button of the same name. The form comes later in the page,
  // hence the last one.
  await button('周报').last().click()
  await page.getByLabelText('正文').fill('盘点完成')
  // Taken away without pressing close, as a reload would do, so no question about the draft comes
  // up.
  await first.unmount()

  const submit = vi.fn(() => ({}))
  const { replies, say, tellOa } = await open(people('me', 'lin', 'song'), {
    'POST /app/oa/orgs/o1/reports': submit,
  })
  await button('写汇报').click()
  await expect.element(page.getByLabelText('正文')).toHaveValue('盘点完成')
  await button(/^提交给/).click()
  await button('song').click()
  await button('完成').click()
  // 'song' is gone from the next answer, but the pane learns of it only through the event that
  // follows. The form still has 'song' chosen when it is submitted.
  replies['GET /app/oa/orgs/o1'] = { ...people('me', 'lin'), departments: [] }
  tellOa({ event: 'org', org: 'o1' })
  await button('提交').last().click()
  await expect.element(page.getByText('接收人已变化，请重新选择。')).toBeVisible()

  await button(/^提交给/).click()
  await button('lin').click()
  await button('完成').click()
  await button('提交').last().click()
  await expect.poll(() => say.mock.calls).toEqual([['已提交']])
  // `to` holds 'lin' alone though nobody took 'song' out by hand: `choose` drops names that are no
  // longer candidates. The kind and the body come from before the reload.
  expect(submit).toHaveBeenCalledWith({ kind: 'weekly', title: '', body: '盘点完成', to: ['lin'] })
})

/** The question before something is dropped. */
const answer = (text: string, name: string) =>
  page.getByRole('alertdialog', { name: text }).getByRole('button', { name }).click()

test('what may have been sent is left without a question, and stays; all else is only dropped when that is meant', async () => {
  const report = {
    id: 'r1',
    kind: 'daily',
    title: '日报',
    body: '盘点',
    author: { username: 'lin' },
    createdAt: 1,
  }
  await open(people('me', 'lin'), {
    'GET /app/oa/orgs/o1/reports': { reports: [report] },
    'POST /app/oa/orgs/o1/reports': 502,
    'POST /app/oa/reports/r1/comments': 502,
  })
  // Locators look for their element each time they are used, so these two still work after the
  // form or the page has been closed and opened again.
  const [body, comment] = [page.getByLabelText('正文'), page.getByRole('textbox', { name: '写下你的评论' })]
  await button('写汇报').click()
  await body.fill('盘点完成')
  await button('提交').last().click()
  await expect.element(page.getByText(/结果未确认/)).toBeVisible()
  // After the 502 the report may have arrived, so closing asks nothing and the draft is kept.
  await button('关闭').click()
  await expect.element(body).not.toBeInTheDocument()
  await button('写汇报').click()
  await expect.element(body).toHaveValue('盘点完成')
  // The form has been opened anew and knows nothing of the failed sending, so the same text now
  // does bring up the question. Cancelling keeps both the form and the text.
  await button('关闭').click()
  await answer('放弃未保存的汇报内容？', '取消')
  await expect.element(body).toHaveValue('盘点完成')
  await button('关闭').click()
  await answer('放弃未保存的汇报内容？', '放弃')
  await expect.element(body).not.toBeInTheDocument()

  const back = () => button('返回汇报列表').click()
  await button(/日报/).last().click()
  await comment.fill('收到')
  await button('发送').click()
  await expect.element(page.getByText(/结果未确认/)).toBeVisible()
  // The same for a comment: its sending is unconfirmed, so going back asks nothing.
  await back()
  await expect.element(comment).not.toBeInTheDocument()
  await button(/日报/).last().click()
  await expect.element(comment).toHaveTextContent('收到')
  // `trouble` belongs to the mounted page and was lost with it, while the comment was kept. The
  // draft therefore holds the page again, and leaving asks.
  await back()
  await answer('放弃未发送的评论？', '放弃')
  await expect.element(comment).not.toBeInTheDocument()
})

test('a comment goes once its question is answered, and one that moves up isn’t deleted by the same taps', async () => {
  const comment = (id: string) => ({
    id,
    body: id,
    author: { username: 'me' },
    createdAt: 1,
    canDelete: true,
  })
  const report = { id: 'r1', kind: 'daily', title: '日报', body: '盘点', author: { username: 'lin' } }
  await open(people('me', 'lin'), {
    'GET /app/oa/orgs/o1/reports': {
      reports: [{ ...report, createdAt: 1, comments: ['收到', '谢谢'].map(comment) }],
    },
    'DELETE /app/oa/comments/%E6%94%B6%E5%88%B0': {},
  })
  await button(/日报/).last().click()
  const remove = button('删除评论')
  await expect.poll(() => remove.elements().map(({ ariaDisabled }) => ariaDisabled)).toEqual([null, null])
  // Taken as an element, not as a locator, because after the deletion the locator would be looked
  // up afresh. It is the button of the second comment, the one that moves up.
  const next = remove.last().element()
  const seen: (string | null)[] = []
  // The button may be disabled so briefly that polling would miss it, so each change is written
  // down.
  new MutationObserver(() => seen.push(next.ariaDisabled)).observe(next, { attributes: true })
  await remove.first().click()
  // Pressing delete has merely opened the question. The comment has to stay until that is
  // answered.
  await expect.element(page.getByText('收到')).toBeVisible()
  await answer('删除这条评论？', '删除')
  await expect.element(page.getByText('收到')).not.toBeInTheDocument()
  // While the second comment moved into the place of the first, its button was disabled for a
  // time, so a quick further tap there doesn't hit it.
  await expect.poll(() => seen).toContain('true')
})

test('a change that was begun days ago doesn’t replace what the report has become since', async () => {
  const report = { id: 'r1', kind: 'daily', title: '日报', body: '盘点', author: { username: 'me' } }
  // `canManage` is needed for the button that leads to editing. `more` sets the time of change,
  // and the body where it differs.
  const reports = (more: object) => ({ reports: [{ ...report, createdAt: 1, canManage: true, ...more }] })
  const save = vi.fn(() => ({}))
  const replies = { 'PATCH /app/oa/reports/r1': save }
  const edit = async () => {
    await button(/日报/).last().click()
    await button('汇报管理').click()
    await button('编辑汇报').click()
  }
  const path = 'GET /app/oa/orgs/o1/reports'
  const first = await open(people('me'), { [path]: reports({ updatedAt: 1 }), ...replies })
  await edit()
  await page.getByLabelText('正文').fill('盘点到一')
  await first.unmount()

  // The draft was begun on the report as of time 2's predecessor, 1, and the report has a new body
  // since. The editor must show that body and refuse to save over it.
  await open(people('me'), { [path]: reports({ updatedAt: 2, body: '盘点完成' }), ...replies })
  await edit()
  await expect.element(page.getByText('汇报已被更新，请保留草稿后重新打开编辑。')).toBeVisible()
  await expect.element(page.getByRole('dialog').getByText('盘点完成')).toBeVisible()
  await expect.element(button('保存')).toBeDisabled()
  await button('关闭').click()
  // Opening the editor again after having seen the newer text counts as meaning it: the draft is
  // still there and can now be saved.
  await button('汇报管理').click()
  await button('编辑汇报').click()
  await expect.element(page.getByLabelText('正文')).toHaveValue('盘点到一')
  await button('保存').click()
  await vi.waitFor(() => expect(save).toHaveBeenCalledWith({ title: '日报', body: '盘点到一' }))
})

test('what had seemed to fail is done once it is seen among the others', async () => {
  const path = '/app/oa/orgs/o1/reports'
  const author = { username: 'me' }
  const old = { id: 'r1', kind: 'daily', title: '日报', body: '盘点', author, createdAt: Date.now() }
  const { replies, restoreLink, say } = await open(people('me', 'lin'), {
    [`GET ${path}`]: { reports: [old] },
  })
  const body = page.getByLabelText('正文')
  const comments: object[] = []
  // Changes the list first and then restores the link, because it is the restored link that makes
  // the pane read it.
  const isBack = (reports: object[]) => {
    replies[`GET ${path}`] = { reports }
    restoreLink()
  }
  /** The relay has it, and is gone. */
  const loseAnswer = () => {
    // Later reads fail as well. Otherwise the list could show the report before the test wants it
    // to be seen.
    replies[`GET ${path}`] = 503
    return 502
  }
  replies[`POST ${path}`] = loseAnswer
  const sendReport = async (text: string) => {
    await button('写汇报').click()
    // An empty form also shows that nothing was left over from the report sent before.
    await expect.element(body).toHaveValue('')
    await body.fill(text)
    await button('提交').last().click()
    await expect.element(page.getByText(/结果未确认/)).toBeVisible()
  }
  const [second, third] = ['收货', '退货'].map((text) => ({ ...old, id: text, title: text, body: text }))
  await sendReport('收货')
  // Somebody else's report has the same body but another author and title. It must not pass for
  // the one that was sent, so the form stays open with its text.
  isBack([{ ...second!, id: 'r9', title: '林夏的', author: { username: 'lin' } }, old])
  await expect.element(page.getByText('林夏的')).toBeInTheDocument()
  await expect.element(body).toHaveValue('收货')
  // Now the reader's own report is in the list. The form closes and says so once, just as after an
  // ordinary answer.
  isBack([second!, old])
  await expect.element(body).not.toBeInTheDocument()
  expect(say.mock.calls).toEqual([['已提交']])

  await sendReport('退货')
  // This time the form is closed before the report turns up. The draft has to be gone all the
  // same, so the next form begins empty.
  await button('关闭').click()
  isBack([third!, second!, old])
  await expect.element(button(/退货/)).toBeVisible()
  await button('写汇报').click()
  await expect.element(body).toHaveValue('')
  await button('关闭').click()

  replies['POST /app/oa/reports/r1/comments'] = (given) => {
    // The comment is stored before the answer is lost, with the body as it was sent. The list can
    // bring it back later.
    comments.push({ id: 'c1', author, createdAt: Date.now(), ...(given as object) })
    return loseAnswer()
  }
  const comment = page.getByRole('textbox', { name: '写下你的评论' })
  // By now three reports of this kind are in the list. The body '盘点' tells the old one from the
  // others.
  await button(/日报.*盘点.*评论 0/).click()
  await comment.fill('收到')
  await button('发送').click()
  await expect.element(page.getByText(/结果未确认/)).toBeVisible()
  // The comment comes back inside its report. That empties the box and takes the message away,
  // without sending again.
  isBack([{ ...old, comments }])
  await expect.element(comment).not.toHaveTextContent('收到')
  await expect.element(page.getByText(/结果未确认/)).not.toBeInTheDocument()
  await expect.element(page.getByText('收到')).toBeVisible()
})

/*
 * Draws the whole detail of a result in a real browser and checks what somebody sees, types and
 * taps. Each test makes its own relay, sets its replies and moves its clock by hand: 12 seconds
 * bring the next read of the discussion, 180 ms a search. Rendering again with another item stands
 * for a new version or for a change to another result.
 */
import { expect, onTestFinished, test } from 'vitest'
import { page as browser, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { keptFree } from '#ui/keptFree.ts'
import { bringLineBack } from '#ui/testLineBack.ts'
import { tapWhatAppears } from '../../testTaps.ts'
import { ResultDetail } from './ResultDetail.tsx'
import { comment, page, refuse, testRelay, weekly } from './testRelay.ts'

// The tests find buttons and texts by their Chinese words, so the locale has to be set before
// anything is drawn.
setLocale('zh')

/**
 * On a rerender the same component stays in place and only its props change, so whatever it keeps
 * for itself has to cope with another item.
 */
const drawn = (relay: ReturnType<typeof testRelay>, item = weekly) => (
  <div style={{ height: 700 }}>
    <ResultDetail workbench={relay.workbench} item={item} onBack={() => {}} />
  </div>
)

test('what is being written outlives a failed read, a new version and a result that is gone for a while', async () => {
  const relay = testRelay()
  relay.answers.comments = () => page([comment('a', { text: '几点？' })])
  const screen = await render(drawn(relay))
  await screen.getByRole('button', { name: '回复' }).first().click()
  await userEvent.keyboard('十点')
  relay.answers.comments = () => refuse(503)
  await relay.clock.advance(12_000)
  await expect.element(screen.getByRole('alert')).toHaveTextContent('不行')
  await screen.rerender(drawn(relay, { ...weekly, revision: 2, title: '周报（改）' }))
  await expect.element(screen.getByRole('heading', { name: '周报（改）' })).toBeVisible()
  // Nothing is clicked before this, so it also shows that the field has kept the focus through the
  // error and the new version.
  await userEvent.keyboard('半')

  relay.answers.comments = () => refuse(404)
  await relay.clock.advance(12_000)
  await expect.element(screen.getByRole('textbox')).not.toBeInTheDocument()
  // The field is gone, but what was written in it is still there to read.
  await expect.element(screen.getByText('十点半')).toBeVisible()
  await expect.element(screen.getByText('这项成果已删除或不可见')).toBeVisible()
  // Asking again by hand is not offered for a result that is gone. The regular reads go on and
  // find it when it is back.
  await expect.element(screen.getByRole('button', { name: '重试' })).not.toBeInTheDocument()
  relay.answers.comments = () => page([comment('a', { text: '几点？' })])
  await relay.clock.advance(12_000)
  await expect.element(screen.getByRole('textbox')).toHaveValue('十点半')

  relay.answers.comment = ({ text, targetId }) => ({ comment: comment('b', { text, targetId }) })
  await screen.getByRole('textbox').click()
  await userEvent.keyboard('{Enter}')
  await expect.element(browser.getByText('十点半')).toBeVisible()
  await expect.element(screen.getByRole('textbox')).toHaveValue('')
  // The comment still answers a, and names the version that was on screen when it was sent, not
  // the one it was begun on.
  expect(relay.askedFor('comment')).toMatchObject([{ text: '十点半', targetId: 'a', viewedRevision: 2 }])
})

test('another result shows nothing of what belonged to the one before', async () => {
  const relay = testRelay()
  // The id in the text tells whose comments are on screen.
  relay.answers.comments = ({ id }) => page([comment('a', { text: `关于 ${id}` })])
  const screen = await render(drawn(relay))
  await expect.element(screen.getByText('关于 r1')).toBeVisible()
  // An open search and a half-written comment are what could be carried over by mistake.
  await screen.getByRole('button', { name: '搜索评论' }).click()
  await screen.getByRole('textbox').fill('半句')
  await screen.rerender(drawn(relay, { ...weekly, id: 'r2', title: '月报' }))
  await expect.element(screen.getByText('关于 r2')).toBeVisible()
  await expect.element(screen.getByRole('textbox')).toHaveValue('')
  expect(screen.getByRole('searchbox').elements()).toEqual([])
  expect(screen.getByText('关于 r1').elements()).toEqual([])
})

test('the versions of a result are listed as far back as somebody wants to see', async () => {
  const relay = testRelay()
  const newest = { ...weekly, revision: 2 }
  // The second page has no nextCursor, so the button for more has to go once V1 is listed.
  relay.answers.versions = ({ cursor }) =>
    cursor ? { versions: [weekly] } : { versions: [newest], nextCursor: '1' }
  const screen = await render(drawn(relay, newest))
  await screen.getByRole('button', { name: '版本历史' }).click()
  await browser.getByRole('button', { name: '更多版本' }).click()
  await expect.element(browser.getByRole('button', { name: /^V1/ })).toBeVisible()
  await expect.element(browser.getByRole('button', { name: '更多版本' })).not.toBeInTheDocument()
})

test('a colleague isn’t let begin, or refused, by a tap that was meant for something else', async () => {
  const relay = testRelay()
  const approvals = [{ taskId: 'v', colleagueId: 'mia', status: 'awaiting', canDecide: true }]
  const approvalUpdates = { a: [{ ...approvals[0], status: 'approved' }] }
  relay.answers.comments = ({ after }) =>
    after ? page([], { approvalUpdates }) : page([comment('a', { approvals }), comment('b')])
  // Taps both buttons as soon as they appear, which is what a finger does that was aimed at
  // something else.
  const tapped = tapWhatAppears(/^(同意|拒绝)$/)
  const screen = await render(drawn(relay))
  await expect.poll(() => tapped).toEqual(['拒绝', '同意'])
  const other = screen.getByText('b', { exact: true })
  // Filters for what is waiting, which hides the comment without an approval.
  await screen.getByRole('button', { name: '待审批 1' }).click()
  await expect.element(other).not.toBeInTheDocument()
  // The pet mustn't cover it either.
  expect(keptFree.snapshot().elements).toContain(screen.getByRole('button', { name: '同意' }).element())
  await screen.getByRole('button', { name: '同意' }).click()
  // Refusals would be listed before approvals. A single approve shows that the early taps sent
  // nothing and that the click sent one.
  await expect.poll(() => ['deny', 'approve'].flatMap(relay.askedFor)).toMatchObject([{ op: 'approve' }])
  // Nothing is left of what was filtered for.
  await expect.element(other).toBeVisible()
})

test('a search that fails says so, and not that there is nothing', async () => {
  const relay = testRelay()
  relay.answers.comments = ({ q }) => (q ? refuse(503) : page([comment('a')]))
  const screen = await render(drawn(relay))
  await screen.getByRole('button', { name: '搜索评论' }).click()
  await userEvent.keyboard('灯')
  await relay.clock.advance(180)
  await expect.element(screen.getByRole('alert')).toHaveTextContent('不行')
  // An empty list of hits after a failure must not read as a search without a match.
  expect(screen.getByText('没有匹配的评论').elements()).toEqual([])
})

test('new comments don’t move what is being read', async () => {
  const relay = testRelay()
  // Newest first, from 9000 down to 8981. The new comment at 99 000 therefore lands above the row
  // being read and would push it down.
  const old = Array.from({ length: 20 }, (_, at) => comment(`第 ${at} 条`, { createdAt: 9000 - at }))
  relay.answers.comments = ({ after }) => page(after ? [comment('新的', { createdAt: 99_000 })] : old)
  const screen = await render(drawn(relay))
  await expect.element(screen.getByText('第 9 条')).toBeInTheDocument()
  const row = screen.getByText('第 9 条').element()
  row.scrollIntoView({ block: 'center' })
  const { top } = row.getBoundingClientRect()
  await relay.clock.advance(12_000)
  await expect.element(screen.getByText('新的')).toBeInTheDocument()
  // Less than two pixels leaves room for rounding, but not for a row of text.
  expect(Math.abs(row.getBoundingClientRect().top - top)).toBeLessThan(2)
})

test('whoever turns the phone, and turns it back at once, reads on where they were', async () => {
  // Paragraphs this long wrap differently at every width, so the text above the thirtieth changes
  // its height with each turn.
  const text = Array.from({ length: 60 }, (_, at) => `第 ${at} 段。${'客流、退款和排班。'.repeat(9)}`).join(
    '\n\n',
  )
  const relay = testRelay()
  relay.answers.comments = () => page([comment('a')])
  const screen = await render(drawn(relay, { ...weekly, text }))
  // Registered before the first change of size, so the viewport is put back even if the test fails
  // halfway.
  onTestFinished(() => browser.viewport(390, 844))
  await screen.getByRole('button', { name: '展开全文' }).click()
  const passage = screen.getByText(/^第 30 段/).element()
  const top = () => Math.round(passage.getBoundingClientRect().top)
  // While something is still moving, the position measured below would be wrong.
  await expect.poll(() => document.getAnimations().length).toBe(0)
  passage.scrollIntoView()
  const before = top()
  // One turn and back, then another width and back. After each step the passage has to be at the
  // same height, so small shifts can't add up unseen.
  for (const [width, height] of [
    [844, 390],
    [390, 844],
    [720, 800],
    [390, 844],
  ] as const) {
    await browser.viewport(width, height)
    await expect.poll(top).toBe(before)
  }
})

test('versions that could not be read come by themselves once the line is back', async () => {
  const relay = testRelay()
  relay.answers.versions = () => refuse()
  const screen = await render(drawn(relay))
  await screen.getByRole('button', { name: '版本历史' }).click()
  await expect.element(browser.getByRole('dialog').getByText('不行')).toBeVisible()
  relay.answers.versions = () => ({ versions: [weekly] })
  // No button is pressed: the failed history is read again because the sheet has handed its retry
  // to useRetries.
  bringLineBack()
  await expect.element(browser.getByRole('button', { name: /^V1/ })).toBeVisible()
})

/*
 * Tests the task card, the busy line, the grant dialog and the member roster in a real browser,
 * mostly by the text and buttons a user meets. `taskOf` builds a task from a few fields, and
 * `card` draws it with spies for answering, approving and stopping. The spy for `announce`, the
 * clock and the answer drafts are shared by the whole file, so tests that touch them clear or
 * restore them. The expected words are the Chinese ones, except in the one test that switches to
 * English.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { answerDrafts } from '#attention/answer/answerDrafts.ts'
import { prepareEnglish, setLocale } from '#i18n/locale.ts'
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import { announce } from '#ui/announce.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { readAgentTask } from '../../data/live/tasks/agentTask.ts'
import { BusyLine } from './AgentBusyStrip.tsx'
import { AgentStatusCard } from './AgentStatusCard.tsx'
import { MentionGrantDialog } from './MentionGrantDialog.tsx'
import { MentionRoster } from './MentionRoster.tsx'

// Vitest lifts this above the imports, so the card gets the spy as well.
vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))

agreeToAi()

setLocale('zh')

// No second passes while a busy machine draws what takes how long.
beforeEach(() => {
  // Only the date stands still. Real timeouts go on, as drawing and waiting for elements may need
  // them.
  vi.useFakeTimers({ toFake: ['Date'] })
  return () => vi.useRealTimers()
})

const button = (name: string) => page.getByRole('button', { name, exact: true })

/**
 * Fields given here override the defaults. Tests that don't name a task all share the id `t1`, and
 * with it the place where its drafts are kept.
 */
const taskOf = (fields: object) =>
  readAgentTask({ taskId: 't1', name: '小满', status: 'running', stage: 'working', ...fields })!

async function card(fields: object) {
  const [onAnswer, onApproval, onCancel] = [
    vi.fn(async () => {}),
    vi.fn(async () => {}),
    vi.fn(async () => {}),
  ]
  // The user is `lin` unless a test says otherwise.
  const draw = ({ me = 'lin', ...more }: { me?: string; [field: string]: unknown } = {}) => (
    <AgentStatusCard
      task={taskOf({ ...fields, ...more })}
      fetchedAt={Date.now()}
      me={me}
      nameOf={(name) => (name === 'yuan' ? '阿远' : name)}
      {...{ onAnswer, onApproval, onCancel }}
    />
  )
  const { container, rerender } = await render(draw())
  return {
    container,
    // Changes are laid over the fields of the first drawing, not over earlier changes. To take
    // something away it must be given as undefined, as with `pendingAsk: undefined`.
    change: (more: Parameters<typeof draw>[0]) => rerender(draw(more)),
    onAnswer,
    onApproval,
    onCancel,
  }
}

const steps = ['一', '二', '三'].map((detail) => ({ detail, stage: 'working' }))
/**
 * Not a step of its own but a count of what was left out: 5 parts, 1 of them failed. The heading
 * therefore counts 1 part, not 2.
 */
const omitted = { id: 'omitted:5:1' }

// The numbers sit at the edges: 400 ms still reads as 1 second, 59,999 ms of waiting are not
// mentioned, and 120,000 ms read as 2 minutes. In the row with a current action, 三 comes first and
// is not repeated among the steps.
test.each([
  ['a task under way', { tookMs: 65_000 }, '处理中 · 1 分 5 秒正在思考回复'],
  ['the shortest work', { status: 'done', tookMs: 400 }, '已完成 · 1 秒'],
  ['a short wait', { stage: 'queued', sinceMs: 59_999 }, '排队中收到了,正在赶来'],
  ['a longer one', { stage: 'queued', sinceMs: 120_000 }, '排队中收到了,正在赶来(已等 2 分钟)'],
  [
    'what others have to allow',
    { status: 'awaiting', requester: 'yuan' },
    '等待同意阿远 想请她帮忙,等主人同意',
  ],
  [
    'a colleague that is away',
    { stage: 'queued', background: true, hostOnline: false },
    '后台运行她的电脑还没上线；10 分钟内上线就会接单，超时这一单会取消',
  ],
  [
    'a question to somebody else',
    { detail: 'x', pendingAsk: { question: '哪家店？', waitingOn: 'yuan' } },
    '处理中她想确认一下哪家店？等 阿远 回答x',
  ],
  ['all steps once it is done', { status: 'done', steps }, '已完成一二三'],
  ['what it does now apart from the steps before', { steps, currentAction: { label: '三' } }, '处理中三一二'],
  [
    'parts of the work',
    { status: 'done', subTasks: [{ id: 'a', label: '城西店', detail: '第 3 单' }, omitted] },
    '已完成任务进度 · 1城西店第 3 单另有 5 项未显示（其中 1 项失败）',
  ],
])('the card tells of %s', async (_, fields, text) => {
  // The whole text is compared, so a stray word or a changed order fails as well.
  const { container } = await card(fields)
  expect(container.textContent).toBe(text)
})

test('whose answer is awaited is a whole sentence in English, too', async () => {
  await prepareEnglish()
  setLocale('en')
  // Runs even if the test fails; otherwise the tests after it would look for Chinese names on an
  // English page.
  onTestFinished(() => setLocale('zh'))
  await card({ pendingAsk: { question: '哪家店？', waitingOn: 'yuan' } })
  await expect.element(page.getByText('Waiting for 阿远 to answer')).toBeVisible()
})

// The relay's word goes before ownership: with `canApprove: false` even the owner gets no button.
// Only without its word are the names compared, and `Lin` counts as `lin`.
test.each([
  ['the relay says so', { canApprove: true }, true],
  ['the relay denies it to the owner', { canApprove: false, ownerUsername: 'lin' }, false],
  ['the owner looks', { ownerUsername: 'Lin' }, true],
  ['somebody else looks', { ownerUsername: 'yuan' }, false],
])('a wish can be allowed or not: %s', async (_, fields, isOffered) => {
  const { onApproval } = await card({ status: 'awaiting', ...fields })
  // Where nothing is offered the test ends here, as there is no button to press.
  if (!isOffered) return expect(button('同意').query()).toBeNull()
  await button('同意').click()
  expect(onApproval).toHaveBeenCalledExactlyOnceWith('t1', true)
})

test('stopping takes a second press, which is not taken for granted for long', async () => {
  const { onCancel } = await card({ canCancel: true })
  // Faked only now, after the card has been drawn, so that the four seconds can be skipped.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await button('停止这一单').click()
  await expect.element(button('确认停止')).toBeVisible()
  expect(announce).toHaveBeenLastCalledWith('确认停止')
  vi.advanceTimersByTime(4000)
  await expect.element(button('停止这一单')).toBeVisible()
  expect(onCancel).not.toHaveBeenCalled()
  // The lapsed confirmation has to be asked for anew: one more press alone would not stop the
  // task.
  await button('停止这一单').click()
  await button('确认停止').click()
  expect(onCancel).toHaveBeenCalledExactlyOnceWith('t1')
})

// Each row brings a task or question id of its own, so that what one row has announced can't
// silence another.
test.each([
  [
    'a question',
    { pendingAsk: { question: '哪家店？', canAnswer: true, questionId: 'told' } },
    ['小满 · 她想确认一下 · 哪家店？'],
  ],
  [
    'a task to be allowed',
    { taskId: 'to allow', status: 'awaiting', requester: 'yuan', canApprove: true },
    ['小满 · 阿远 想请她帮忙,等主人同意'],
  ],
  [
    'a task of their own that others have to allow',
    { taskId: 'own', status: 'awaiting', requester: 'lin' },
    ['小满 · lin 想请她帮忙,等主人同意'],
  ],
  [
    'a task of their own that waits for a computer',
    { taskId: 'away', stage: 'queued', requester: 'lin', hostOnline: false },
    [expect.stringContaining('她的电脑还没上线')],
  ],
  [
    'no question to somebody else',
    { pendingAsk: { question: '哪家店？', waitingOn: 'yuan', questionId: 'theirs' } },
    undefined,
  ],
])('whoever doesn’t see the card hears of %s, once', async (_, fields, told) => {
  // The spy keeps its calls from earlier tests, and the whole list of calls is compared below.
  vi.mocked(announce).mockClear()
  await card(fields)
  // A second card of the same task stays silent: what counts is whether the task was told of, not
  // the card.
  await card(fields)
  expect(vi.mocked(announce).mock.calls).toEqual(told ? [told] : [])
})

// Only a bad end of the user's own task is announced. Success is left to the message that brings
// the answer, and a failed task of `yuan` is no news to `lin`.
test.each([
  ['came to nothing', { status: 'denied', detail: '今天没空' }, 'lin', [['小满 · 已拒绝 · 今天没空']]],
  ['is done, as its answer comes as a message', { status: 'done' }, 'lin', []],
  ['came to nothing for somebody else', { status: 'failed' }, 'yuan', []],
])('whoever doesn’t see that a task %s is told what matters', async (_, end, requester, told) => {
  vi.mocked(announce).mockClear()
  const { change } = await card({ taskId: 'ends', requester })
  await change(end)
  // This card meets the task already ended and must not tell of it again.
  await card({ taskId: 'ends', requester, ...end })
  expect(vi.mocked(announce).mock.calls).toEqual(told)
})

// B is pressed before A, so both the list and the joined text begin with B. The number on the
// button counts the two choices but not the text, which goes out without its spaces.
test('several choices go out in the order in which they were made; a failure keeps them', async () => {
  const pendingAsk = { question: '？', canAnswer: true, multi: true, options: ['A', 'B'], questionId: 'q1' }
  const { change, onAnswer } = await card({ pendingAsk })
  // Only the first try fails. The second, sent by Enter, succeeds and empties the field.
  onAnswer.mockRejectedValueOnce(new Error('没有网络'))
  await button('B').click()
  await button('A').click()
  await page.getByRole('textbox').fill(' ok ')
  await button('提交（2）').click()
  expect(onAnswer).toHaveBeenCalledWith('t1', 'q1', {
    answers: ['B', 'A'],
    freeText: 'ok',
    answer: 'B、A；ok',
  })
  await expect.element(page.getByRole('alert')).toHaveTextContent('没有网络')
  await userEvent.type(page.getByRole('textbox'), '{Enter}')
  await expect.poll(() => onAnswer.mock.calls.length).toBe(2)
  await expect.element(page.getByRole('textbox')).toHaveValue('')
  // Text written for `q1` must not turn up under `q2`, since drafts are kept by question.
  await page.getByRole('textbox').fill('旧的')
  await change({ pendingAsk: { ...pendingAsk, questionId: 'q2' } })
  await expect.element(page.getByPlaceholder('还可以补一句…')).toHaveValue('')
  // Drafts outlive the card. Later tests ask `q1` of `t1` again and would start with what is left
  // here.
  answerDrafts.forget()
})

test('what was typed stays when somebody else answers first, until it is cleared, and can no longer be sent', async () => {
  const pendingAsk = { question: '哪家店？', canAnswer: true, options: ['城西'], questionId: 'q1' }
  const { change, container, onAnswer } = await card({ pendingAsk })
  const field = page.getByRole('textbox')
  await userEvent.type(field, '城东')
  // The question goes while the text is half written, as when somebody else has answered it.
  await change({ pendingAsk: undefined })
  // It lies where the answer would have been sent: a tap that was meant for that does nothing.
  container.querySelector('button')!.click()
  // The field has kept its focus, so the letter still arrives, while Enter no longer sends
  // anything.
  await userEvent.keyboard('店{Enter}')
  await expect.element(field).toHaveValue('城东店')
  expect(container.textContent).toContain('已处理')
  expect(Array.from(container.querySelectorAll('button'), ({ ariaLabel }) => ariaLabel)).toEqual(['清除'])
  // Now there are two fields: the late text stays in the first, and the new question starts empty
  // in the last.
  await change({ pendingAsk: { ...pendingAsk, questionId: 'q2' } })
  await expect.element(field.last()).toHaveValue('')
  // The draft's key holds the user's name, so another user of the same phone doesn't see it.
  await change({ pendingAsk, status: 'done', me: 'yuan' })
  await expect.element(field).not.toBeInTheDocument()
  // A finished task has no open question, so the draft for `q1` is late although `pendingAsk`
  // still names it.
  await change({ pendingAsk, status: 'done' })
  await expect.element(button('清除')).not.toHaveAttribute('aria-disabled')
  await button('清除').click()
  await expect.element(field).not.toBeInTheDocument()
  expect(onAnswer).not.toHaveBeenCalled()
})

test('an answer that is on its way is never shown as one that came too late', async () => {
  const pendingAsk = { question: '哪家店？', canAnswer: true, options: [], questionId: 'q1' }
  const { change, container, onAnswer } = await card({ pendingAsk })
  // Never settles, which keeps the answer on its way for the rest of the test.
  onAnswer.mockReturnValueOnce(new Promise(() => {}))
  await userEvent.type(page.getByRole('textbox'), '城东{Enter}')
  await change({ pendingAsk: undefined })
  expect(onAnswer).toHaveBeenCalledOnce()
  expect(container.textContent).not.toContain('已处理')
  answerDrafts.forget()
})

// A was chosen but is gone from the new options, so the button counts 1 and only B is sent.
test('a choice that is no longer offered is not sent along', async () => {
  const pendingAsk = { question: '？', canAnswer: true, multi: true, options: ['A', 'B'], questionId: 'q1' }
  const { change, onAnswer } = await card({ pendingAsk })
  await button('A').click()
  await button('B').click()
  await change({ pendingAsk: { ...pendingAsk, options: ['B', 'C'] } })
  await button('提交（1）').click()
  expect(onAnswer).toHaveBeenCalledWith('t1', 'q1', { answers: ['B'], answer: 'B' })
  answerDrafts.forget()
})

// Leo waits for an answer and is therefore not among the busy; with him alone the line is empty.
test('whoever is busy is counted by name, and those who need somebody are not', async () => {
  const tasks = [taskOf({ tookMs: 1000 }), taskOf({ name: 'Leo', pendingAsk: {} })]
  const { container, rerender } = await render(<BusyLine tasks={tasks} fetchedAt={Date.now()} />)
  expect(container.textContent).toBe('1 位同事在处理 ·小满 正在处理1 秒')
  // Read out, each second would drown what is written meanwhile.
  expect(page.getByText('1 秒').element().getAttribute('aria-live')).toBe('off')
  await rerender(<BusyLine tasks={tasks.slice(1)} fetchedAt={0} />)
  expect(container.textContent).toBe('')
})

// Going from `always` to a quota without a number gives 3 at once and leaves the dialog open.
// Escape then blurs the field on the way out, which reports 1200 as 999.
test('a number of times is given at once and can be changed; what stands in the field counts on closing', async () => {
  const [onChange, onClose] = [vi.fn(), closeWith(vi.fn())]
  const dialog = (policy: string, quota?: number) => (
    <MentionGrantDialog name="阿远" policy={policy} quota={quota} onChange={onChange} onClose={onClose} />
  )
  const { rerender } = await render(dialog('always'))
  await button('限次').click()
  expect(onChange).toHaveBeenLastCalledWith({ policy: 'quota', quota: 3 })
  expect(onClose).not.toHaveBeenCalled()
  await rerender(dialog('quota', 3))
  await page.getByRole('textbox', { name: '剩余次数' }).fill('1200')
  await userEvent.keyboard('{Escape}')
  expect(onChange).toHaveBeenLastCalledWith({ policy: 'quota', quota: 999 })
  expect(onClose).toHaveBeenCalled()
  await rerender(dialog('always'))
  // From here on a single call would be wrong: `始终` is already the policy.
  onChange.mockClear()
  await button('始终').click()
  expect(onChange).not.toHaveBeenCalled()
})

// While 10 is being typed, the quota falls from 2 to 1 and the policy then becomes `ask`. Neither
// may disturb the text or remove the field.
test('a number that is being written stays while the member uses up what was left', async () => {
  const onChange = vi.fn()
  const dialog = (policy: string, quota?: number) => (
    <MentionGrantDialog
      name="阿远"
      policy={policy}
      quota={quota}
      onChange={onChange}
      onClose={closeWith(vi.fn())}
    />
  )
  const { rerender } = await render(dialog('quota', 2))
  const field = page.getByRole('textbox')
  await field.fill('1')
  // As when the phone is put away.
  field.element().dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
  await rerender(dialog('quota', 1))
  await userEvent.type(field, '0')
  await rerender(dialog('ask'))
  await expect.element(field).toHaveValue('10')
  await userEvent.keyboard('{Enter}')
  // Exactly one call: had the focusout above counted as leaving, the 1 would have been reported
  // before the 10.
  expect(onChange.mock.calls).toEqual([[{ policy: 'quota', quota: 10 }]])
})

test('a long roster shows five, all of them on demand and whoever is searched', async () => {
  const rows = Array.from({ length: 120 }, (_, at) => `成员${at + 1}`)
  const roster = (rows: string[]) => (
    <MentionRoster
      rows={rows}
      rowKey={(row) => row}
      searchText={(row) => row}
      renderRow={(row) => <p data-row>{row}</p>}
    />
  )
  const { container, rerender } = await render(roster(rows))
  const shown = () => container.querySelectorAll('[data-row]').length
  expect(shown()).toBe(5)
  await page.getByRole('searchbox').fill('成员12')
  // Both 成员12 and 成员120 contain the text. Matches are shown without unfolding the list.
  expect(shown()).toBe(2)
  await page.getByRole('searchbox').fill('')
  await button('查看全部 120 人').click()
  // Unfolding draws the first page of 50, not all 120 at once.
  expect(shown()).toBe(50)
  await rerender(roster(rows.slice(0, 5)))
  expect(page.getByRole('searchbox').query()).toBeNull()
})

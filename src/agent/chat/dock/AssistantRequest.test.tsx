import { createRef } from 'react'
import { flushSync } from 'react-dom'
import { expect, test, vi } from 'vitest'
import { type Locator, page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { answerDrafts } from '#attention/answer/answerDrafts.ts'
import type { QuestionAnswer } from '#attention/answer/asks.ts'
import { readQuestionRequest } from '#attention/answer/readAsks.ts'
import { VoiceCallContext } from '#calls/ui/voiceCall.ts'
import type { ComposerField } from '#composer/composerText.ts'
import { setLocale } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import { Listeners } from '#shared/Listeners.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { RunStore } from '../run/RunStore.ts'
import { RequestAnswers } from '../session/RequestAnswers.ts'
import { AssistantRequest } from './AssistantRequest.tsx'
import { OvertakenAnswers, useOvertakenAnswers } from './OvertakenAnswers.tsx'

agreeToAi()

const announce = vi.hoisted(() => vi.fn())
vi.mock('#ui/announce.ts', () => ({ announce }))

setLocale('zh')

const options = ['甲', '乙'].map((label) => ({ value: label, label }))
const question = { questionId: 'q1', request: { question: '哪几个？', options, multiSelect: true } }
const permission = { permissionId: 'p1', request: { title: '删除文件夹' } }
const button = (name: string | RegExp) => page.getByRole('button', { name })
/** Until what came by itself takes taps. */
const settled = (button: Locator) =>
  expect.poll(() => button.element().closest('[aria-disabled=true]')).toBeNull()

const Overtaken = ({ chat }: { chat: ConversationCoordinator }) => (
  <OvertakenAnswers ids={useOvertakenAnswers(chat)} />
)

const calls = { start: vi.fn(), restore: vi.fn(), minimize: vi.fn(), asks: vi.fn(), active: false }

async function asked(first: Parameters<RunStore['ask']>[0] = { question }, onPhoneWith?: string) {
  const run = new RunStore()
  run.begin('r1')
  run.ask(first)
  const answers = {
    answerPermission: vi.fn(),
    takeBack: vi.fn(),
    answerQuestion: vi.fn(async (_id: string, _answer: QuestionAnswer) => true),
  }
  const binding = { host: 'pc', id: 'mine' }
  const stored = { messages: [] }
  const transcript = { subscribe: () => () => {}, snapshot: () => stored }
  const unseen = new Listeners()
  const whileUnseen = unseen.add
  const chat = { run, answers, binding, transcript, whileUnseen } as unknown as ConversationCoordinator
  const current = onPhoneWith === undefined ? undefined : { host: 'pc', sessionId: onPhoneWith }
  const field = createRef<ComposerField & HTMLInputElement>()
  await render(
    <VoiceCallContext value={{ ...calls, current }}>
      <Overtaken chat={chat} />
      <AssistantRequest chat={chat} field={field} />
      <input ref={field} aria-label="composer" />
    </VoiceCallContext>,
  )
  return { run, answers, unseen }
}

test('a half-chosen answer outlives folding, a permission that comes first, and a cut link', async () => {
  const { run, answers } = await asked()
  await button('甲').click()
  await button('最小化，先看聊天').click()
  await button(/继续选择/).click()
  run.ask({ permission })
  await expect.element(page.getByRole('region', { name: '删除文件夹' })).toBeVisible()
  run.closeAsk('p1')
  run.follow('r1', { blocks: [] })
  await expect.element(button('甲')).not.toBeInTheDocument()
  run.ask({ question })
  await button('乙').click()
  await button(/确认/).click()
  expect(answers.answerQuestion).toHaveBeenCalledExactlyOnceWith('q1', { selected: ['甲', '乙'] })
})

test('whoever folds a question by key can unfold it by the next one', async () => {
  await asked()
  const fold = button('最小化，先看聊天')
  await settled(fold)
  ;(fold.element() as HTMLElement).focus()
  await userEvent.keyboard('{Enter}')
  await expect.element(button(/继续选择/)).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await expect.element(fold).toHaveFocus()
})

test('what was being written when another device answered can still be read', async () => {
  const open = (questionId: string) => ({
    question: { questionId, request: { question: '去哪？', options: [] } },
  })
  const { run } = await asked(open('w1'))
  const mine = page.getByRole('textbox', { name: '你的回答' })
  await mine.fill('去海边')
  await button(/确认|发送|提交/).click()
  run.askAnswered('w1')
  run.ask(open('w2'))
  await mine.fill('去山里')
  run.askAnswered('w2')
  await expect.element(page.getByRole('textbox', { name: '你写下的内容' })).toHaveValue('去山里')
  await vi.waitFor(async () => {
    await button('清除').click()
    expect(answerDrafts.get('w2')).toBeUndefined()
  })
  await expect.element(mine).not.toBeInTheDocument()
})

test('what was being written can still be read when the question ended while the phone slept', async () => {
  const request = { question: '去哪？', options: [] }
  const open = { question: { questionId: 'w4', request } }
  const { run } = await asked(open)
  const mine = page.getByRole('textbox', { name: '你的回答' })
  const left = page.getByRole('textbox', { name: '你写下的内容' })
  await mine.fill('去沙漠')
  run.follow('r1', { blocks: [] })
  run.ask(open)
  await expect.element(mine).toHaveValue('去沙漠')
  expect(left.query()).toBeNull()
  run.follow('r1', { blocks: [] })
  run.end()
  await expect.element(left).toHaveValue('去沙漠')
  answerDrafts.drop('w4')
})

test('an answer that the computer took too late for its word never looks left over', async () => {
  const request = { question: '去哪？', options: [] }
  const { run } = await asked({ question: { questionId: 'w3', request, error: '电脑端无响应' } })
  const mine = page.getByRole('textbox', { name: '你的回答' })
  await mine.fill('去海边')
  run.askAnswered('w3')
  await expect.element(mine).not.toBeInTheDocument()
  expect(page.getByRole('textbox', { name: '你写下的内容' }).query()).toBeNull()
})

test('a question that takes the place of another gets none of its taps', async () => {
  const one = { question: '哪个？', options }
  const { run, answers } = await asked({ question: { questionId: 'q2', request: one } })
  const chooseFirst = (times: number) =>
    vi.waitFor(async () => {
      await button('甲').click()
      expect(answers.answerQuestion).toHaveBeenCalledTimes(times)
    })
  await chooseFirst(1)
  const another = { questionId: 'q3', request: { ...one, question: '删哪个？' } }
  run.ask({ question: another })
  flushSync(() => run.askAnswered('q2'))
  ;(button('乙').element() as HTMLElement).click()
  await chooseFirst(2)
  const first = { selected: ['甲'] }
  expect(answers.answerQuestion.mock.calls).toEqual([
    ['q2', first],
    ['q3', first],
  ])
})

test('Back opens a folded question before it leaves, and answers nothing', async () => {
  const { answers } = await asked()
  await button('最小化，先看聊天').click()
  await expect.element(button(/继续选择/)).toBeVisible()
  expect(dispatchBack()).toBe(true)
  await expect.element(button('甲')).toBeVisible()
  expect(dispatchBack()).toBe(false)
  expect(answers.answerQuestion).not.toHaveBeenCalled()
})

test('Back folds an open question first', async () => {
  await asked()
  await expect.element(button('甲')).toBeVisible()
  expect(dispatchBack()).toBe(true)
  await expect.element(button(/继续选择/)).toBeVisible()
  expect(dispatchBack()).toBe(false)
})

test('a private value outlives folding and a permission, and is gone once it is sent', async () => {
  const secret = { questionId: 's1', request: { question: '验证码', secret: true, options: [] } }
  const { run, answers } = await asked({ question: secret })
  const field = page.getByRole('textbox', { name: '私密输入' })
  await field.fill('481516')
  expect(dispatchBack()).toBe(true)
  await button(/继续选择/).click()
  run.ask({ permission })
  await expect.element(field).not.toBeInTheDocument()
  run.closeAsk('p1')
  await expect.element(field).toHaveValue('481516')
  await expect.element(page.getByRole('dialog')).toBeVisible()
  await vi.waitFor(async () => {
    await button('安全提交').click()
    expect(answers.answerQuestion).toHaveBeenCalledExactlyOnceWith('s1', { selected: [], freeText: '481516' })
  })
  await expect.element(field).toHaveValue('')

  // Answered elsewhere, it makes room for the next.
  await field.fill('481516')
  run.ask({ question: { ...secret, questionId: 's2' } })
  run.askAnswered('s1')
  await button(/继续选择/).click()
  await expect.element(field).toHaveValue('')
  expect(JSON.stringify({ ...localStorage })).not.toContain('481516')
})

const brief = { calleeName: '陈师傅', number: '13800138000', opening: '想约周六', task: '约修空调' }
const proposed = (questionId: string, calls: object[]) => {
  const options = ['call', 'cancel'].map((value) => ({ value, label: value }))
  return { question: { questionId, request: readQuestionRequest({ options, outboundCall: { calls } }) } }
}
const call = page.getByRole('dialog', { name: '要替你打这通电话吗？' })

test('a call takes one press on what is shown, and another one only when the first got lost', async () => {
  const { run, answers } = await asked(proposed('c1', [brief]))
  const hostCommand = vi.fn(async () => {}).mockRejectedValueOnce(new Error('连接已断开'))
  const binding = { hostCommand, reach: 'there' as const, worldParams: {} }
  const answering = new RequestAnswers({ run, binding, clock: systemClock })
  answers.answerQuestion.mockImplementation((id, answer) => answering.answerQuestion(id, answer))
  const agree = call.getByRole('button', { name: '拨打' })
  const press = () => (agree.element() as HTMLElement).click()
  press()
  for (const shown of ['陈师傅', '138 0013 8000', '约修空调'])
    await expect.element(call.getByText(shown, { exact: true })).toBeVisible()
  await expect.element(call.getByText('我是（你的名字）的AI助理，想约周六')).toBeVisible()
  const pressTwice = async () => {
    await settled(agree)
    press()
    press()
  }
  await pressTwice()
  await expect.element(call.getByRole('alert')).toHaveTextContent('连接已断开')
  expect(hostCommand).toHaveBeenCalledTimes(1)
  await pressTwice()
  await expect.element(call).not.toBeInTheDocument()
  expect(hostCommand.mock.calls).toEqual(
    Array(2).fill(['agent.answer', { questionId: 'c1', selected: ['call'] }]),
  )
})

test('calls that weren’t all seen can’t be agreed to yet, and Back puts them aside', async () => {
  await asked(proposed('c2', Array(5).fill(brief)))
  await expect.element(button('拨打这 5 通')).toBeDisabled()
  const more = button('看到最后才能允许')
  await expect
    .poll(
      () => {
        more.query()?.dispatchEvent(new MouseEvent('click', { bubbles: true }))
        return more.query()
      },
      { interval: 400 },
    )
    .toBeNull()
  await expect.element(button('拨打这 5 通')).toBeEnabled()
  expect(dispatchBack()).toBe(true)
  await expect.element(button(/继续选择/)).toHaveTextContent('要替你同时打这 5 通电话吗？')
})

test.each([
  [
    'a private value',
    { question: { questionId: 's3', request: { question: '验证码', secret: true, options: [] } } },
  ],
  ['a call', proposed('c5', [brief])],
])('whoever is in the middle of a word writes on when the assistant asks for %s', async (_, request) => {
  const { run, unseen } = await asked({ question })
  const composer = page.getByRole('textbox', { name: 'composer' })
  await composer.fill('周六')
  run.askAnswered('q1')
  run.ask(request)
  await expect.element(button(/继续选择/)).toBeVisible()
  await userEvent.keyboard('上午')
  await expect.element(composer).toHaveValue('周六上午')

  // They see it before their message refuses it, once.
  unseen.tell()
  await expect.element(page.getByRole('dialog')).toBeVisible()
  expect(unseen.any()).toBe(false)

  // Whoever has sent their words isn't writing any more.
  run.askAnswered(request.question.questionId)
  await composer.fill('')
  run.ask(request)
  await expect.element(page.getByRole('dialog')).toBeVisible()
})

test('a private value that was begun goes on after a cut link, and not in a half-written message', async () => {
  const secret = { questionId: 's4', request: { question: '验证码', secret: true, options: [] } }
  const { run } = await asked({ question })
  const composer = page.getByRole('textbox', { name: 'composer' })
  await composer.fill('周六')
  run.askAnswered('q1')
  run.ask({ question: secret })
  await button(/继续选择/).click()
  const field = page.getByRole('textbox', { name: '私密输入' })
  await field.fill('4815')
  run.follow('r1', { blocks: [] })
  await expect.element(composer).toHaveFocus()
  run.ask({ question: secret })
  await expect.element(field).toHaveValue('4815')

  // Whoever has put it aside by then writes on.
  await button('收起，先看聊天').click()
  await composer.fill('周六上午')
  run.follow('r1', { blocks: [] })
  await expect.element(button(/继续选择/)).not.toBeInTheDocument()
  run.ask({ question: secret })
  await expect.element(button(/继续选择/)).toBeVisible()
  await userEvent.keyboard('十点')
  await expect.element(composer).toHaveValue('周六上午十点')
})

test('a wished change outlives folding and an answer that got lost', async () => {
  const { answers } = await asked(proposed('c3', [brief]))
  answers.answerQuestion.mockResolvedValueOnce(false)
  await vi.waitFor(() => button('修改').click())
  const field = page.getByRole('textbox', { name: /想怎么改/ })
  await field.fill(' 改成周日 ')
  await button('最小化，先看聊天').click()
  await button(/继续选择/).click()
  await expect.element(field).toHaveValue(' 改成周日 ')
  await settled(button('发给助理'))
  await button('发给助理').click()
  expect(answers.answerQuestion).toHaveBeenLastCalledWith('c3', { selected: [], freeText: '改成周日' })
  await expect.element(field).toHaveValue(' 改成周日 ')
  await button('发给助理').click()
  await expect.element(field).toHaveValue('')
})

test('a call that can’t be read whole can be refused only', async () => {
  await asked(proposed('c4', [brief, { ...brief, number: '' }]))
  await expect.element(button(/^cancel/)).toBeVisible()
  expect(button(/^call/).elements()).toEqual([])
})

test('who is told only a tool’s name sees what it was given, or gives leave for this one time', async () => {
  const { run } = await asked({ permission: { permissionId: 'p2', request: { toolName: 'write_file' } } })
  await expect.element(button('允许一次')).toBeVisible()
  expect(button('总是允许').query()).toBeNull()
  const input = { path: 'a.txt', content: 'hello' }
  run.restore({ blocks: [{ kind: 'tool', tool: { id: 't1', name: 'write_file', input } }] }, 1)
  await expect.element(page.getByText('"path": "a.txt"')).toBeVisible()
  await expect.element(button('总是允许')).toBeVisible()
})

test('a request is announced, and whoever answers it by key goes on in the composer', async () => {
  announce.mockClear()
  await asked({ permission })
  expect(announce).toHaveBeenCalledExactlyOnceWith('需要操作确认 · 删除文件夹')
  const allow = button('允许一次')
  await expect.element(allow).toBeEnabled()
  await settled(allow)
  while (document.activeElement !== allow.element()) await userEvent.keyboard('{Tab}')
  await userEvent.keyboard('{Enter}')
  expect(document.activeElement).toBe(page.getByRole('textbox', { name: 'composer' }).element())
})

test.each([
  ['hears once of each thing that its task waits for', 'mine', 2],
  ['stays as it is when another conversation waits', 'another', 0],
])('a call %s', async (_, onPhoneWith, times) => {
  calls.asks.mockClear()
  const ask = { question: { ...question, questionId: `asked ${onPhoneWith}` } }
  const { run } = await asked(ask, onPhoneWith)
  run.ask({ permission: { ...permission, permissionId: `allows ${onPhoneWith}` } })
  await expect.element(page.getByRole('region', { name: '删除文件夹' })).toBeVisible()
  run.closeAsk(`allows ${onPhoneWith}`)
  await expect.element(button('甲')).toBeVisible()
  expect(calls.asks.mock.calls.filter(([isNew]) => isNew)).toHaveLength(times)
})

import { createRef } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { ComposerField } from '#composer/composerText.ts'
import { setLocale } from '#i18n/locale.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { RunStore } from '../run/RunStore.ts'
import { AssistantRequest } from './AssistantRequest.tsx'

const announce = vi.hoisted(() => vi.fn())
vi.mock('#ui/announce.ts', () => ({ announce }))

setLocale('zh')

const options = ['甲', '乙'].map((label) => ({ value: label, label }))
const question = { questionId: 'q1', request: { question: '哪几个？', options, multiSelect: true } }
const permission = { permissionId: 'p1', request: { title: '删除文件夹' } }
const button = (name: string | RegExp) => page.getByRole('button', { name })

async function asked(first: Parameters<RunStore['ask']>[0] = { question }) {
  const run = new RunStore()
  run.begin('r1')
  run.ask(first)
  const actions = { answerPermission: vi.fn(), answerQuestion: vi.fn(async () => true) }
  const chat = { run, actions } as unknown as ConversationCoordinator
  const field = createRef<ComposerField & HTMLInputElement>()
  await render(
    <>
      <AssistantRequest chat={chat} field={field} />
      <input ref={field} aria-label="composer" />
    </>,
  )
  return { run, actions }
}

test('a half-chosen answer outlives folding, a permission that comes first, and a cut link', async () => {
  const { run, actions } = await asked()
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
  expect(actions.answerQuestion).toHaveBeenCalledExactlyOnceWith('q1', { selected: ['甲', '乙'] })
})

test('Back opens a folded question before it leaves, and answers nothing', async () => {
  const { actions } = await asked()
  await button('最小化，先看聊天').click()
  await expect.element(button(/继续选择/)).toBeVisible()
  expect(dispatchBack()).toBe(true)
  await expect.element(button('甲')).toBeVisible()
  expect(dispatchBack()).toBe(false)
  expect(actions.answerQuestion).not.toHaveBeenCalled()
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
  const { run, actions } = await asked({ question: secret })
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
    expect(actions.answerQuestion).toHaveBeenCalledExactlyOnceWith('s1', { selected: [], freeText: '481516' })
  })
  await expect.element(field).toHaveValue('')
  expect(JSON.stringify({ ...localStorage })).not.toContain('481516')
})

test('a proposed call is shown, and can be refused only', async () => {
  const call = { calleeName: '陈师傅', number: '13800138000', opening: '想约周六', task: '约修空调' }
  const { actions } = await asked({
    question: {
      questionId: 'c1',
      request: {
        question: '要打吗？',
        options: ['call', 'cancel'].map((value) => ({ value, label: value })),
        allowFreeText: true,
        outboundCall: { calls: [call], onBehalfOf: '林', lineRate: 3 },
      },
    },
  })
  const form = page.getByRole('region', { name: '要替你打这通电话吗？' })
  for (const shown of ['陈师傅 13800138000', '想约周六', '约修空调', '林'])
    await expect.element(form.getByText(shown, { exact: true })).toBeVisible()
  expect(
    form
      .getByRole('button')
      .elements()
      .map((one) => one.textContent),
  ).toEqual(['', '不打'])
  await button('不打').click()
  expect(actions.answerQuestion).toHaveBeenCalledExactlyOnceWith('c1', { selected: ['cancel'] })
})

test('a request is announced, and whoever answers it by key goes on in the composer', async () => {
  announce.mockClear()
  await asked({ permission })
  expect(announce).toHaveBeenCalledExactlyOnceWith('需要操作确认 · 删除文件夹')
  const allow = button('允许一次')
  await expect.element(allow).toBeEnabled()
  await new Promise((resolve) => setTimeout(resolve, 600))
  while (document.activeElement !== allow.element()) await userEvent.keyboard('{Tab}')
  await userEvent.keyboard('{Enter}')
  expect(document.activeElement).toBe(page.getByRole('textbox', { name: 'composer' }).element())
})

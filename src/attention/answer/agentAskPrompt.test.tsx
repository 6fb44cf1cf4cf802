/*
 * Takes AgentAskPrompt in a real browser through a typed answer, a single choice, several choices
 * and a permission. Each run sends an answer that hangs, removes and redraws the prompt, lets the
 * answer fail and sends it again.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import { AgentAskPrompt } from './AgentAskPrompt.tsx'
import type { AgentAsk } from './agentAnswer.ts'

agreeToAi()

// The buttons are looked up by their Chinese words, so the locale has to be set before anything is
// drawn.
setLocale('zh')

const button = (name: string) => page.getByRole('button', { name, exact: true })
const field = page.getByRole('textbox')
/**
 * Lists the buttons and fields that are neither disabled nor read-only; an empty list means that
 * the prompt is locked.
 */
const usable = () =>
  page
    .getByRole('button')
    .or(field)
    .elements()
    .filter((one) => !one.matches(':disabled, [readonly]'))

const ask = (more: Partial<AgentAsk>) =>
  ({ kind: 'question', multi: false, options: [], ...more }) as AgentAsk

test.each<[string, AgentAsk, choose: readonly string[], send: string, answer: object]>([
  ['words', ask({}), [], '回复', { answer: '周六' }],
  ['a choice', ask({ options: ['甲', '乙'] }), [], '乙', { answer: '乙' }],
  ['choices', ask({ options: ['甲', '乙'], multi: true }), ['甲', '乙'], '提交（2）', expect.anything()],
  ['leave', ask({ kind: 'permission' }), [], '同意', { allow: true }],
])('%s for a colleague leave once, and outlive a failure', async (name, ask, choose, send, answer) => {
  let fail = (_: Error) => {}
  const onAnswer = vi.fn(async () => {})
  // Only the first call hangs until fail is called; later ones use the default and resolve at
  // once.
  onAnswer.mockReturnValueOnce(new Promise<void>((_, reject) => (fail = reject)))
  const draw = () => render(<AgentAskPrompt ask={ask} draftId={name} onAnswer={onAnswer} />)
  const { unmount } = await draw()
  if (ask.kind !== 'permission') await field.fill('周六')
  for (const option of choose) await button(option).click()
  // Clicks until the handler has been called. A click that sent a second answer would make the
  // check fail.
  await vi.waitFor(async () => {
    await button(send).click()
    expect(onAnswer).toHaveBeenCalledOnce()
  })
  await expect.poll(usable).toEqual([])
  // Whoever leaves and comes back finds it on its way still.
  await unmount()
  // The same draftId and handler are used again, which ties this prompt to the answer still under
  // way.
  await draw()
  expect(usable()).toEqual([])
  fail(new Error('不行'))
  await expect.element(button(send)).toBeEnabled()
  if (ask.kind !== 'permission') await expect.element(field).toHaveValue('周六')
  await vi.waitFor(async () => {
    await button(send).click()
    expect(onAnswer).toHaveBeenCalledTimes(2)
  })
  // The retry must carry the same answer as the first attempt, so the failure may lose nothing.
  expect(onAnswer.mock.calls).toEqual([[answer], [answer]])
  // Once the answer has arrived, its text must be gone.
  if (ask.kind !== 'permission') await expect.element(field).toHaveValue('')
})

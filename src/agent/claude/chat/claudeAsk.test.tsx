/*
 * Puts `ClaudeAsk` on a browser page over a real `ClaudeRun`, whose computer is a stub with only
 * `answer` and `stop`. A request enters through `run.take`, the test presses buttons or goes Back,
 * and the calls to the stub show what was decided. The tests expect a request to close once its
 * answer has gone through or somebody else has answered, and to stay open when the answer fails.
 */
import { createRef } from 'react'
import { flushSync } from 'react-dom'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { ClaudeAsk } from './ClaudeAsk.tsx'
import { ClaudeRun } from './ClaudeRun.ts'

setLocale('zh')

const button = (name: string) => page.getByRole('button', { name, exact: true })

/**
 * Resolves when the first request, "q1", is on the page. The returned `ask` brings further ones
 * under other ids, with the same content.
 */
async function asked(request: object) {
  const answer = vi.fn(async (..._: unknown[]) => {})
  const run = new ClaudeRun({ answer, stop: () => {} } as never, systemClock)
  await render(<ClaudeAsk run={run} field={createRef()} />)
  const ask = (request_id: string) =>
    run.take({
      type: 'control_request',
      runId: 'r',
      request_id,
      request: { subtype: 'can_use_tool', ...request },
    })
  // `flushSync` makes React render the request before the test goes on.
  flushSync(() => ask('q1'))
  return { run, answer, ask }
}

const questions = [
  { question: '存在哪里？', options: [{ label: 'SQLite' }, { label: '文件' }] },
  { question: '哪些格式？', multiSelect: true, options: [{ label: 'HTML' }, { label: 'PDF' }] },
]

test('questions are answered together, and what was chosen outlives a lost answer', async () => {
  const { answer } = await asked({ tool_name: 'AskUserQuestion', input: { questions } })
  // Only the first call fails. The second press of 回答 reaches the stub's normal reply.
  answer.mockRejectedValueOnce(new Error('连接已断开'))
  await button('SQLite').click()
  await button('文件').click()
  // 文件 has taken the place of SQLite, but the second question has no choice yet, so nothing can be
  // sent.
  await expect.element(button('回答')).toBeDisabled()
  await button('PDF').click()
  // PDF was chosen first, yet the answer says "HTML, PDF": the order of the options counts, not
  // that of the taps.
  await button('HTML').click()
  await button('回答').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('连接已断开')
  await button('回答').click()
  const words =
    'Your questions have been answered: "存在哪里？"="文件", "哪些格式？"="HTML, PDF". You can now continue with these answers in mind.'
  // Answers to questions travel as words with `false`, the same flag as a refusal. The repeat is
  // equal, so no choice got lost with the error.
  expect(answer.mock.calls).toEqual(Array(2).fill(['r', 'q1', false, words]))
  await expect.element(button('回答')).not.toBeInTheDocument()
})

test.each([
  ['questions', { tool_name: 'AskUserQuestion', input: { questions } }, ['SQLite', 'PDF'], '回答'],
  ['a request for leave', { tool_name: 'Bash', input: { command: 'ls' } }, [], '允许'],
])('while the answer to %s is on its way, no other one can be given', async (_, request, chosen, send) => {
  const { answer } = await asked(request)
  // Calling `arrive` later lets the answer through. Until then it stays on its way.
  let arrive = () => {}
  answer.mockReturnValueOnce(new Promise<void>((resolve) => (arrive = resolve)))
  for (const name of chosen) await button(name).click()
  await button(send).click()
  await expect.poll(() => answer).toHaveBeenCalledOnce()
  const usable = () =>
    page
      .getByRole('button')
      .elements()
      .filter((one) => !one.matches(':disabled, [aria-disabled=true]'))
  await expect.poll(() => usable().map(({ textContent }) => textContent)).toEqual([])
  arrive()
  await expect.element(button(send)).not.toBeInTheDocument()
})

test('a request for leave is refused by a Back that is meant for it, and goes when somebody else answers', async () => {
  const { run, answer, ask } = await asked({ tool_name: 'Bash', input: { command: 'ls' } })
  expect(dispatchBack()).toBe(true)
  expect(answer).not.toHaveBeenCalled()
  await expect.element(page.getByText('"command": "ls"')).toBeVisible()
  // The first Back was consumed without an answer. The second one must wait until nothing around
  // the button is marked as disabled.
  await expect.poll(() => button('拒绝').element().closest('[aria-disabled=true]')).toBeNull()
  dispatchBack()
  await expect.poll(() => answer.mock.calls).toEqual([['r', 'q1', false, undefined]])

  ask('q2')
  await button('允许').click()
  await expect.poll(() => answer.mock.lastCall).toEqual(['r', 'q2', true, undefined])
  ask('q3')
  await expect.element(button('允许')).toBeVisible()
  run.take({ type: 'control_answered', request_id: 'q3' })
  await expect.element(button('允许')).not.toBeInTheDocument()
  // Still two calls, for q1 and q2: closing q3 from elsewhere sends nothing.
  expect(answer).toHaveBeenCalledTimes(2)
})

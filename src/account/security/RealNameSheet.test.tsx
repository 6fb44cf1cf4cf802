/*
 * Drives the real sheet in a browser with `fetch` stubbed, through a name that fails the local
 * check, a refusal by the server and an answer that gets lost.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { RealNameSheet } from './RealNameSheet.tsx'

test('what is typed is checked here first, and survives a refusal', async () => {
  setLocale('zh')
  const sent: unknown[] = []
  // Handed out in order: 422 to the first submission, 502 to the second, and the last to the
  // status question that follows the 502. An extra request would upset the order.
  const replies = [
    Response.json({ error: '姓名与身份证号不一致' }, { status: 422 }),
    // The name was proven, but the answer got lost.
    new Response(null, { status: 502 }),
    Response.json({ enabled: true, required: false, verified: true }),
  ]
  // Only requests with a body are recorded, so the status question leaves no trace in `sent`.
  vi.stubGlobal('fetch', async (_: string, { body }: RequestInit) => {
    if (body) sent.push(JSON.parse(String(body)))
    return replies.shift()!
  })
  const ctl = { httpAuth: () => ({ base: 'https://relay.test', token: 't' }) } as MultiNodeController
  const onVerified = vi.fn()
  await render(
    <RealNameSheet ctl={ctl} reason="先实名" onClose={closeWith(() => {})} onVerified={onVerified} />,
  )
  await expect.element(page.getByText('先实名')).toBeVisible()
  const name = page.getByRole('textbox', { name: '真实姓名' })
  const id = page.getByRole('textbox', { name: '二代居民身份证号' })
  const submit = page.getByRole('button', { name: '提交认证' })
  await expect.element(submit).toBeDisabled()

  await name.fill('Li Lei')
  await id.fill('11010519491231002x')
  await submit.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('请输入与身份证一致的真实姓名')
  await expect.element(name).toHaveFocus()
  // The Latin name was stopped by the local check, so no reply has been used up yet.
  expect(sent).toEqual([])

  await name.fill('李 雷')
  await submit.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('姓名与身份证号不一致')
  await expect.element(name).toHaveValue('李 雷')
  await submit.click()
  await vi.waitFor(() => expect(onVerified).toHaveBeenCalledOnce())
  // The space in the name is gone and the final x is a capital, although the field still showed
  // the name as typed.
  expect(sent.at(-1)).toEqual({ userName: '李雷', identifyNum: '11010519491231002X', lang: 'zh' })
})

/*
 * Checks how CallReplyInput treats a line from typing to sending: its length limit, sending once,
 * keeping the text after a refusal, and clearing it after success. The submit handler returns
 * promises that the test settles by hand, so it can act while a line is still on its way. The two
 * tests use different draft keys, d and e, so that text kept by one doesn't turn up in the other.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import { CallReplyInput } from './CallReplyInput.tsx'
import { callReplies } from './callReplies.ts'

agreeToAi()

setLocale('zh')

const field = page.getByRole('textbox', { name: '插一句' })
const send = page.getByRole('button')

test('a line stays until it has been taken, and leaves once', async () => {
  const onSubmit = vi.fn(async () => ({ ok: true }) as { ok: boolean; message?: string })
  // The function given to a Promise runs at once, so refuse has its real value before anything can
  // call it.
  let refuse = () => {}
  const refused = new Promise<{ ok: boolean; message: string }>((resolve) => {
    refuse = () => resolve({ ok: false, message: '电话现在没在通话中，这句没有转告。' })
  })
  onSubmit.mockReturnValueOnce(refused)
  const input = (
    <CallReplyInput draft="d" placeholder="插一句" action="发送" busyLabel="正在转告…" onSubmit={onSubmit} />
  )
  const { unmount } = await render(input)
  // Each emoji takes two UTF-16 units, so 200 of them have a length of 400 and must still pass;
  // 201 are one too many. The spaces around the allowed line below show that the limit applies to
  // the trimmed text.
  await field.fill(`${'😀'.repeat(200)}😀`)
  await expect.element(page.getByRole('alert')).toHaveTextContent('最多 200 字')
  await expect.element(send).toBeDisabled()
  await field.fill(` ${'😀'.repeat(200)} `)
  await expect.element(send).toBeEnabled()

  await field.fill(' 七点半到 ')
  // The second Enter comes while the first promise is still open and must not send the line again.
  await userEvent.keyboard('{Enter}{Enter}')
  refuse()
  await expect.element(page.getByRole('alert')).toHaveTextContent('电话现在没在通话中，这句没有转告。')
  expect(onSubmit).toHaveBeenCalledExactlyOnceWith('七点半到')
  await unmount()
  await render(input)
  // The refused line survives the unmounting with its spaces, though it was submitted without
  // them.
  await expect.element(field).toHaveValue(' 七点半到 ')
  await send.click()
  await expect.element(field).toHaveValue('')
  expect(onSubmit).toHaveBeenCalledTimes(2)
})

test('a key that an input method takes sends nothing, and what is written meanwhile stays', async () => {
  let take = () => {}
  const taken = new Promise<{ ok: boolean }>((resolve) => {
    take = () => resolve({ ok: true })
  })
  const onSubmit = vi.fn(() => taken)
  await render(
    <CallReplyInput draft="e" placeholder="插一句" action="发送" busyLabel="正在转告…" onSubmit={onSubmit} />,
  )
  await field.fill('七点')
  // Browsers report key code 229 for a key that an input method is handling, here an Enter that
  // confirms a word.
  const enter = { key: 'Enter', keyCode: 229, bubbles: true }
  field.element().dispatchEvent(new KeyboardEvent('keydown', enter))
  expect(onSubmit).not.toHaveBeenCalled()
  await send.click()
  // The draft changes while 七点 is still being sent. Success may clear just the text that was sent,
  // so the longer line has to remain.
  callReplies.keep('e', { text: '七点半到' })
  take()
  await expect.element(send).toBeEnabled()
  await expect.element(field).toHaveValue('七点半到')
})

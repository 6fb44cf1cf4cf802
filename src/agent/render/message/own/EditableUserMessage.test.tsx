/*
 * Follows one edited message from the button to its resending and back after a failure. The edits
 * live in a store that the rendered message reads through EditingContext, so the test can play the
 * computer's part by writing to that store.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { readMessage } from '#shared/transcript/readMessage.ts'
import { EditingContext } from '../../contexts.ts'
import { TranscriptMessage } from '../../TranscriptMessage.tsx'
import { messageEdits } from './messageEdits.ts'

setLocale('zh')

test('a message that is written anew leaves once, and its words stay on the phone until it has arrived', async () => {
  const storage = memoryKeyValue()
  const edits = messageEdits(storage, 'edits')
  const onEditResend = vi.fn()
  const message = readMessage({ id: 'm', role: 'user', content: [{ type: 'text', text: '周六见' }] })
  await render(
    <EditingContext value={{ edits, countAfter: () => 2, onMessages: () => () => {} }}>
      <TranscriptMessage message={message} onEditResend={onEditResend} />
    </EditingContext>,
  )
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await button('编辑并重发').click()
  await expect.element(page.getByText('重发会删除它后面的 2 条消息和回复')).toBeVisible()
  const field = page.getByRole('textbox')
  // An empty text can't be sent: the button is disabled until there are words again.
  await field.fill('')
  await expect.element(button('保存并重发')).toBeDisabled()
  await field.fill('周日见')
  await button('保存并重发').click()
  expect(onEditResend).toHaveBeenCalledExactlyOnceWith('m', '周日见')
  await expect.element(field).not.toBeInTheDocument()
  // A second store over the same storage and key sees only what was really written there, not what
  // the first holds in memory.
  expect(messageEdits(storage, 'edits').get('m')?.text).toBe('周日见')

  // Stands for a failed sending: the editor opens again with the words and the reason.
  edits.keep('m', { text: '周日见', state: 'new', error: '连接已断开' })
  await expect.element(field).toHaveValue('周日见')
  await expect.element(page.getByRole('alert')).toHaveTextContent('连接已断开')
})

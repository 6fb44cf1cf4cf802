import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { mainWorkspaceSessionId } from '#shared/hosts/sessionIds.ts'
import { useStore } from '#ui/useStore.ts'
import { said, TestComputer } from './testComputer.ts'
import { useConversation } from './useConversation.ts'

setLocale('zh')

const computer = new TestComputer()
const { ctl } = computer
const nothing = () => {}

interface Props {
  host: string
  onNewChat: () => void
  isAtWork?: boolean
}

function Assistant({ host, onNewChat, isAtWork = true }: Props) {
  const { chat, startNewChat } = useConversation({
    ctl,
    host,
    id: mainWorkspaceSessionId,
    world: 'workspace',
    paused: false,
    restoring: false,
    onChooseModel: nothing,
    onAddImage: nothing,
    onNewChat,
  })
  const start = () => {
    if (isAtWork) chat.run.begin('run')
    void startNewChat()
  }
  const { messages } = useStore(chat.transcript)
  return (
    <button type="button" onClick={start}>
      {host} {messages.length}
    </button>
  )
}

test('a new conversation takes the old one off the phone only after a yes, an empty one at once', async () => {
  const onNewChat = vi.fn()
  const question = page.getByRole('alertdialog', { name: '开始新对话？' })
  const screen = await render(<Assistant host="empty" onNewChat={onNewChat} isAtWork={false} />)
  await vi.waitFor(() => expect(computer.calls.some(({ method }) => method === 'sessions.get')).toBe(true))
  await screen.getByRole('button', { name: 'empty' }).click()
  await vi.waitFor(() => expect(onNewChat).toHaveBeenCalledOnce())

  computer.write(said('m1', '下周去哪儿'))
  await screen.rerender(<Assistant key="full" host="full" onNewChat={onNewChat} isAtWork={false} />)
  await screen.getByRole('button', { name: 'full 1' }).click()
  await expect.element(question).toHaveTextContent('现在的消息会留在电脑上，手机上再也打不开。')
  await question.getByRole('button', { name: '取消' }).click()
  expect(onNewChat).toHaveBeenCalledOnce()
})

test('whoever is led to another computer’s assistant is no longer asked about the first one’s task', async () => {
  const onNewChat = vi.fn()
  const screen = await render(<Assistant key="pc" host="pc" onNewChat={onNewChat} />)
  const question = page.getByRole('alertdialog', { name: '开始新对话？' })
  await screen.getByRole('button', { name: 'pc' }).click()
  await expect.element(question).toBeVisible()
  await screen.rerender(<Assistant key="mac" host="mac" onNewChat={onNewChat} />)
  await expect.element(question).not.toBeInTheDocument()
  expect(onNewChat).not.toHaveBeenCalled()

  await screen.getByRole('button', { name: 'mac' }).click()
  await question.getByRole('button', { name: '新对话' }).click()
  await vi.waitFor(() => expect(onNewChat).toHaveBeenCalledOnce())
})

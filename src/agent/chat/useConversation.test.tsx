import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { mainWorkspaceSessionId } from '#shared/hosts/sessionIds.ts'
import { TestComputer } from './testComputer.ts'
import { useConversation } from './useConversation.ts'

setLocale('zh')

const { ctl } = new TestComputer()
const nothing = () => {}

function Assistant({ host, onNewChat }: { host: string; onNewChat: () => void }) {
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
  const startInMidTask = () => {
    chat.run.begin('run')
    void startNewChat()
  }
  return (
    <button type="button" onClick={startInMidTask}>
      {host}
    </button>
  )
}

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

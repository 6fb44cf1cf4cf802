/*
 * Renders the useConversation hook in a real browser page, with a button in place of the chat
 * screen. Clicking it asks for a new chat, which leads to onNewChat either directly or through a
 * confirmation dialog. The voice call comes in through a context around the component, and replies
 * end in a mocked tellReply. All tests share one fake computer, so messages, calls and runs of one
 * test are still there in the next.
 */
import { useEffect } from 'react'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { VoiceCallContext } from '#calls/ui/voiceCall.ts'
import { setLocale } from '#i18n/locale.ts'
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import { mainWorkspaceSessionId } from '#shared/hosts/sessionIds.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from './ConversationCoordinator.ts'
import { tellReply } from './replies/tellReply.ts'
import { said, TestComputer } from './testComputer.ts'
import { useConversation } from './useConversation.ts'

// Vitest lifts this above the imports, so the hook gets the mock as well, and the last test can
// read from it what would have been told.
vi.mock('./replies/tellReply.ts', () => ({ tellReply: vi.fn() }))

// The tests find the dialog and its buttons by their Chinese names, so the language is set before
// anything renders.
setLocale('zh')
agreeToAi()

const computer = new TestComputer()
const { ctl } = computer
const nothing = () => {}

interface Props {
  host: string
  onNewChat: () => void
  isAtWork?: boolean
  onChat?: (chat: ConversationCoordinator) => void
  onPhoneWith?: string
}

const calls = { start: nothing, restore: nothing, minimize: nothing, asks: () => nothing, active: false }

/**
 * The provider stands around Conversation because a component can't read a context that it
 * provides itself.
 */
const Assistant = (props: Props) => (
  <VoiceCallContext
    value={{
      ...calls,
      current: props.onPhoneWith ? { host: props.onPhoneWith, sessionId: mainWorkspaceSessionId } : undefined,
    }}
  >
    <Conversation {...props} />
  </VoiceCallContext>
)

function Conversation({ host, onChat, onNewChat, isAtWork = true }: Props) {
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
    // A running turn makes the hook ask even when there are no messages. Tests that pass false for
    // isAtWork depend on the messages alone.
    if (isAtWork) chat.run.begin('run')
    void startNewChat()
  }
  useEffect(() => onChat?.(chat), [chat, onChat])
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
  // An empty transcript counts as empty only once it has an answer; until then a new chat would
  // bring up the question. The click therefore waits until the computer has been asked.
  await vi.waitFor(() => expect(computer.calls.some(({ method }) => method === 'sessions.get')).toBe(true))
  await screen.getByRole('button', { name: 'empty' }).click()
  await vi.waitFor(() => expect(onNewChat).toHaveBeenCalledOnce())

  computer.write(said('m1', '下周去哪儿'))
  // The hook keeps its coordinator in state for as long as the component lives, so it takes a new
  // key to get a conversation for the new host. The 1 in the button's name makes the click wait
  // for the message.
  await screen.rerender(<Assistant key="full" host="full" onNewChat={onNewChat} isAtWork={false} />)
  await screen.getByRole('button', { name: 'full 1' }).click()
  await expect.element(question).toHaveTextContent('现在的消息会留在电脑上，手机上再也打不开。')
  await question.getByRole('button', { name: '取消' }).click()
  // Still the one call from the empty conversation: cancelling adds none.
  expect(onNewChat).toHaveBeenCalledOnce()
})

test('whoever is led to another computer’s assistant is no longer asked about the first one’s task', async () => {
  const onNewChat = vi.fn()
  const screen = await render(<Assistant key="pc" host="pc" onNewChat={onNewChat} />)
  const question = page.getByRole('alertdialog', { name: '开始新对话？' })
  await screen.getByRole('button', { name: 'pc' }).click()
  await expect.element(question).toBeVisible()
  // The new key unmounts the first conversation while its question is open. The question has to go
  // with it and must not count as a yes.
  await screen.rerender(<Assistant key="mac" host="mac" onNewChat={onNewChat} />)
  await expect.element(question).not.toBeInTheDocument()
  expect(onNewChat).not.toHaveBeenCalled()

  await screen.getByRole('button', { name: 'mac' }).click()
  await question.getByRole('button', { name: '新对话' }).click()
  await vi.waitFor(() => expect(onNewChat).toHaveBeenCalledOnce())
})

test('a reply is told, but not over the call in which the assistant says it itself', async () => {
  const onChat = vi.fn<(chat: ConversationCoordinator) => void>()
  const screen = await render(<Assistant host="called" onNewChat={nothing} onChat={onChat} />)
  const [chat] = onChat.mock.lastCall!
  chat.draft.write('下周去哪儿')
  void chat.send()
  // Counts the runs of the shared computer, so a test before this one that started a run would
  // break it.
  await vi.waitFor(() => expect(computer.runs).toHaveLength(1))
  const reply = (id: string, text: string) =>
    computer.runs[0]!.emit(
      { type: 'message-start', messageId: id },
      { type: 'message-stop', message: said(id, text, 'assistant') },
    )
  reply('a1', '去山上')
  // With no key and the same host, the component and its chat live on. The second reply comes
  // through the same run and must be judged by the call that is going on now, not by the state at
  // the time of sending.
  await screen.rerender(<Assistant host="called" onNewChat={nothing} onChat={onChat} onPhoneWith="called" />)
  reply('a2', '周六吧')
  // The second argument says whether the reply may be told: true while there is no call, false
  // once the call is with this very host and session.
  expect(vi.mocked(tellReply).mock.calls).toEqual([
    ['去山上', true],
    ['周六吧', false],
  ])
})

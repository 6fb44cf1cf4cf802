/*
 * Renders the thread, the composer and the chat list in a browser against a `TestChat`, then
 * checks what is visible and which actions were asked for. State moves in two ways: `show` changes
 * the chat in sight, while `turnTo` also renews `inSight`, which marks a switch to another chat.
 * As the actions are mocks, the view stays as it is after a press until the test changes it.
 */
import { useState } from 'react'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ThreadPosition } from '#ui/thread/ThreadPosition.ts'
import { ComposerDraft } from '../../chat/sending/ComposerDraft.ts'
import type { TopChatMessage } from '../records.ts'
import { ChatList } from './ChatList.tsx'
import { HostedComposer } from './HostedComposer.tsx'
import { HostedThread } from './HostedThread.tsx'
import { said, TestChat } from './TestChat.ts'

function Screen({ chat }: { chat: TestChat }) {
  // The initializer runs once, so thread and composer share one position that outlives redraws.
  const [position] = useState(() => new ThreadPosition(() => performance.now()))
  return (
    <div className="agent-chat" style={{ position: 'relative', height: 700 }}>
      <HostedThread chat={chat.asChat} position={position} />
      <HostedComposer chat={chat.asChat} position={position} bottom={false} />
    </div>
  )
}

const many = (count: number) => Array.from({ length: count }, (_, at) => said('user', `m${at}`, `line ${at}`))

test('long chats begin with their last messages, each tap shows sixty more', async () => {
  // Of 130 messages 60 are drawn and 70 wait. One tap makes 120 and leaves 10, and the next adds
  // just those 10.
  const chat = new TestChat({ id: 'a', messages: many(130) })
  const screen = await render(<Screen chat={chat} />)
  const shown = () => screen.container.querySelectorAll('article').length
  expect(shown()).toBe(60)
  await screen.getByRole('button', { name: '查看更早的 70 条消息' }).click()
  expect(shown()).toBe(120)
  await screen.getByRole('button', { name: '查看更早的 10 条消息' }).click()
  expect(shown()).toBe(130)
  // The number drawn starts again at 60 for the new chat, which leaves 1 of 61. Had the 130
  // carried over, there would be no button.
  chat.turnTo({ id: 'b', messages: many(61) })
  await expect.element(screen.getByRole('button', { name: '查看更早的 1 条消息' })).toBeVisible()
})

test('thoughts that were unfolded stay so when the reply is complete, not in another chat', async () => {
  const question = said('user', 'local-1', 'why?')
  // The chat has no id yet and the question only a local one, as before the first answer of a new
  // chat.
  const chat = new TestChat({ messages: [question], isRunning: true, liveReasoning: 'let me think' })
  const screen = await render(<Screen chat={chat} />)
  await screen.getByRole('button', { name: /思考中/ }).click()
  // A locator searches anew at each use, so it also finds these words once they have moved from
  // the live reasoning into the finished reply.
  const thoughts = screen.getByText('let me think')
  await expect.element(thoughts).toBeVisible()

  const reply: TopChatMessage = {
    ...said('assistant', 'm2', 'because'),
    content: [
      { type: 'thinking', text: 'let me think' },
      { type: 'text', text: 'because' },
    ],
  }
  // Getting an id is no switch of chat: `show` leaves `inSight` alone, and the unfolded state must
  // survive it.
  chat.show({ id: 'a' })
  // The question changes its id from local-1 to m1 in the same step in which the reply replaces
  // the live reasoning, so neither may reset what was unfolded.
  chat.show({ messages: [{ ...question, id: 'm1' }, reply], isRunning: false, liveReasoning: '' })
  await expect.element(screen.getByText('because')).toBeVisible()
  await expect.element(thoughts).toBeVisible()

  // The very same reply, id included, now stands in another chat. This fails if the unfolded state
  // is remembered by message id alone.
  chat.turnTo({ id: 'b', messages: [said('user', 'm3', 'and here?'), reply] })
  await expect.element(screen.getByText('and here?')).toBeVisible()
  await expect.element(thoughts).not.toBeInTheDocument()
})

test('a picture that lies with strangers waits to be asked for', async () => {
  const picture = (source: string) => ({ type: 'image', source }) as const
  // Shares the page's origin, so it is drawn at once, even inside a tool result. The other picture
  // is replaced by a button that names its host.
  const own = `${location.origin}/own.png`
  const reply: TopChatMessage = {
    ...said('assistant', 'm1', 'look'),
    content: [
      picture('https://stranger.test/seen.png?who=ann'),
      { type: 'tool_result', images: [picture(own)] },
    ],
  }
  const screen = await render(<Screen chat={new TestChat({ id: 'a', messages: [reply] })} />)
  await expect.element(screen.getByRole('button', { name: '查看图片 · stranger.test' })).toBeVisible()
  const sources = () => [...screen.container.querySelectorAll('img')].map(({ src }) => src)
  // The list must hold the own picture alone: an `img` with the other address would already make
  // the browser fetch it, query and all.
  await expect.poll(sources).toEqual([own])
})

test('a message is asked anew only after a yes, and never while a reply is being written', async () => {
  const chat = new TestChat({
    id: 'a',
    messages: [said('user', 'm1', 'why?')],
    messageEdits: [{ id: 'm1', draft: 'why not?' }],
  })
  // The entry in `messageEdits` has the id of the message, so the editor is open from the start.
  const screen = await render(<Screen chat={chat} />)
  const save = screen.getByRole('button', { name: '保存并重跑' })
  await save.click()
  await screen.getByRole('alertdialog').getByRole('button', { name: '取消' }).click()
  // The first press went as far as the dialog and was cancelled there. The editor stays, so `save`
  // can be pressed again.
  expect(chat.rewriting.rerunTopChatMessage).not.toHaveBeenCalled()
  await save.click()
  await screen.getByRole('alertdialog').getByRole('button', { name: '继续' }).click()
  await expect.poll(() => chat.rewriting.rerunTopChatMessage).toHaveBeenCalledOnce()
  // The mocked rerun left `messageEdits` untouched, so the editor is still there to be checked
  // while a reply runs.
  chat.show({ isRunning: true })
  await expect.element(save).toBeDisabled()
})

test('Enter sends once there is something to send, also while a reply is being written', async () => {
  const chat = new TestChat({ id: 'a' })
  const screen = await render(<Screen chat={chat} />)
  const field = screen.getByRole('textbox')
  await expect.element(screen.getByRole('button', { name: '发送' })).toBeDisabled()
  await field.click()
  // Enter in the empty field must send nothing, and neither may filling it; the check two lines on
  // covers both.
  await userEvent.keyboard('{Enter}')
  await field.fill('hello')
  expect(chat.sendTopChatMessage).not.toHaveBeenCalled()
  chat.show({ isRunning: true })
  // While a reply runs, the button bears another name but stays usable, and Enter still sends.
  await expect.element(screen.getByRole('button', { name: '加入队列' })).toBeEnabled()
  await userEvent.keyboard('{Enter}')
  expect(chat.sendTopChatMessage).toHaveBeenCalledOnce()
})

test('each chat has a composer of its own', async () => {
  const chat = new TestChat({ id: 'a' })
  const screen = await render(<Screen chat={chat} />)
  // The new draft has a store and a key of its own; what is typed next has to go into it, not into
  // the composer of chat a.
  chat.turnTo({ id: 'b', composer: new ComposerDraft(memoryKeyValue(), 'other', 'ann') })
  await screen.getByRole('textbox').fill('hello')
  await screen.getByRole('button', { name: '发送' }).click()
  await userEvent.keyboard('{Enter}')
  expect(chat.sendTopChatMessage).toHaveBeenCalled()
})

test('a chat is deleted after a yes that names it', async () => {
  // The second chat has no title, so the button and the question can only name the first.
  const chat = new TestChat({ sessions: [{ id: 'a', title: 'Lakes' }, { id: 'b' }] })
  const screen = await render(<ChatList chat={chat.asChat} />)
  await screen.getByRole('button', { name: '删除对话 Lakes' }).click()
  await expect.element(screen.getByText('确定删除「Lakes」？')).toBeVisible()
  // Opening the dialog alone must not delete anything.
  expect(chat.deleteTopChat).not.toHaveBeenCalled()
  await screen.getByRole('alertdialog').getByRole('button', { name: '删除' }).click()
  await expect.poll(() => chat.deleteTopChat).toHaveBeenCalledWith('a')
})

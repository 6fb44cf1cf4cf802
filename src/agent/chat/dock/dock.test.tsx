import { useRef } from 'react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { QuestionRequest } from '#attention/answer/asks.ts'
import { PermissionForm } from '#attention/answer/PermissionForm.tsx'
import { QuestionForm } from '#attention/answer/QuestionForm.tsx'
import { setEnterSends } from '#composer/sendMode.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { dispatchBack } from '#ui/back.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { RunStore } from '../run/RunStore.ts'
import { ComposerDraft } from '../sending/ComposerDraft.ts'
import { TranscriptStore } from '../transcript/TranscriptStore.ts'
import { MessageField } from './MessageField.tsx'

function conversation() {
  const draft = new ComposerDraft(memoryKeyValue(), 'draft', 'lin')
  const sent: string[] = []
  const send = async () => void sent.push(draft.take().text)
  const chat = {
    binding: { host: 'pc', world: 'workspace', id: 's', isPhone: false, account: 'lin', hostScope: 'pc' },
    draft,
    run: new RunStore(),
    transcript: new TranscriptStore('s'),
    send,
  } as unknown as ConversationCoordinator
  return { chat, sent }
}

function Composer({ chat }: { chat: ConversationCoordinator }) {
  const field = useRef(null)
  return <MessageField ctl={{} as MultiNodeController} chat={chat} field={field} />
}

test('Enter sends and leaves the focus in the field; Shift makes a line', async () => {
  const { chat, sent } = conversation()
  const screen = await render(<Composer chat={chat} />)
  const field = screen.getByRole('textbox')
  await field.click()
  await userEvent.keyboard('一{Shift>}{Enter}{/Shift}二{Enter}')
  expect(sent).toEqual(['一\n二'])
  await expect.element(field).toHaveValue('')
  await expect.element(field).toHaveFocus()
})

test('Enter that an input method takes doesn’t send', async () => {
  const { chat, sent } = conversation()
  const screen = await render(<Composer chat={chat} />)
  const field = screen.getByRole('textbox').element()
  const press = (init: KeyboardEventInit) =>
    field.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true, ...init }),
    )
  chat.draft.write('ni')
  field.dispatchEvent(new CompositionEvent('compositionstart', { bubbles: true }))
  press({})
  field.dispatchEvent(new CompositionEvent('compositionend', { bubbles: true }))
  press({ keyCode: 229 })
  expect(sent).toEqual([])
  press({})
  expect(sent).toEqual(['ni'])
})

test('where Enter makes lines, a button sends, and the keyboard stays', async () => {
  setEnterSends(false)
  const { chat, sent } = conversation()
  const screen = await render(<Composer chat={chat} />)
  await screen.getByRole('textbox').click()
  await userEvent.keyboard('一{Enter}二')
  await screen.getByRole('button', { name: '发送' }).click()
  expect(sent).toEqual(['一\n二'])
  await expect.element(screen.getByRole('textbox')).toHaveFocus()
  await expect.element(screen.getByRole('button', { name: '发送' })).not.toBeInTheDocument()
  setEnterSends(true)
})

test('a request names what it is about and takes one decision', async () => {
  const decide = vi.fn()
  const paths = ['a', 'b', 'c', 'd', 'e', 'f']
  const screen = await render(<PermissionForm request={{ toolName: 'bash', paths }} onDecide={decide} />)
  const request = screen.getByRole('region', { name: 'bash' })
  await expect.element(request.getByText('+2')).toBeVisible()
  for (const name of ['拒绝', '允许一次', '本次会话允许', '总是允许']) {
    await request.getByRole('button', { name }).click()
  }
  expect(decide.mock.calls.map(([{ behavior, scope }]) => `${behavior} ${scope}`)).toEqual([
    'deny once',
    'allow once',
    'allow session',
    'allow always',
  ])
})

const options = [
  { value: 'a', label: '甲' },
  { value: '2', label: '乙' },
]

async function ask(request: Partial<QuestionRequest>) {
  const answer = vi.fn()
  const form = <QuestionForm request={{ options, ...request }} onAnswer={answer} onFold={() => {}} />
  return { screen: await render(form), answer }
}

test('a single choice answers at the first tap, and Back skips the question', async () => {
  const { screen, answer } = await ask({})
  await screen.getByRole('button', { name: '乙' }).click()
  expect(answer).toHaveBeenLastCalledWith({ selected: ['2'] })
  expect(dispatchBack()).toBe(true)
  expect(answer).toHaveBeenLastCalledWith({ selected: [] })
})

test('several choices and words of one’s own go together', async () => {
  const { screen, answer } = await ask({ multiSelect: true, allowFreeText: true })
  const send = screen.getByRole('button', { name: '发送' })
  await expect.element(send).toBeDisabled()
  for (const name of ['甲', '乙', '甲']) await screen.getByRole('button', { name }).click()
  await screen.getByRole('textbox', { name: '补充说明(选填)' }).fill(' 快一点 ')
  await send.click()
  expect(answer).toHaveBeenCalledExactlyOnceWith({ selected: ['2'], freeText: '快一点' })
})

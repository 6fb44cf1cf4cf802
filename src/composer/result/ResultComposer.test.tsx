import { useRef, useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setEnterSends } from '../sendMode.ts'
import { ResultComposer } from './ResultComposer.tsx'
import type { ComposerAttachment, ComposerHandle, ResultComposerProps } from './resultComposerProps.ts'

const calls = { add: vi.fn(), fail: vi.fn(), send: vi.fn(), retry: vi.fn(), remove: vi.fn(), stop: vi.fn() }
beforeEach(() => {
  for (const call of Object.values(calls)) call.mockReset()
  setEnterSends(true)
})

const attachment = (more: Partial<ComposerAttachment> = {}): ComposerAttachment => ({
  key: 'a',
  item: { name: 'a.pdf' },
  percent: 100,
  ready: true,
  ...more,
})

function Composer(props: Partial<ResultComposerProps>) {
  const [draft, setDraft] = useState(props.draft ?? '')
  const editor = useRef<ComposerHandle>(null)
  return (
    <>
      <ResultComposer
        place={['lin', 'r1']}
        busy={false}
        canSend
        attachmentsEnabled
        attachments={[]}
        clearReply={() => {}}
        select={() => {}}
        record={() => {}}
        {...calls}
        stop={undefined}
        {...props}
        editor={editor}
        draft={draft}
        edit={setDraft}
      />
      <button type="button" onClick={() => editor.current!.focus(2)}>
        提及
      </button>
    </>
  )
}

const names = (screen: Awaited<ReturnType<typeof render>>) =>
  screen
    .getByRole('button', { name: /^(发送|更多|继续添加|停止)$/ })
    .elements()
    .map((button) => button.ariaLabel)

test.each<[string, boolean, Partial<ResultComposerProps>, string[]]>([
  [
    'Enter sends files without a text from their row',
    true,
    { attachments: [attachment()] },
    ['发送', '更多'],
  ],
  ['with a text they go along', true, { attachments: [attachment()], draft: '看' }, ['更多']],
  ['else their row adds more', false, { attachments: [attachment()] }, ['继续添加', '发送']],
  ['a text can be sent', false, { draft: '看' }, ['发送']],
  ['nothing can’t', false, { canSend: false }, ['更多']],
  ['work can be stopped', true, { busy: true, stop: () => {} }, ['停止']],
])('%s', async (_, enterSends, props, buttons) => {
  setEnterSends(enterSends)
  expect(names(await render(<Composer {...props} />))).toEqual(buttons)
})

test('the Enter switch changes an open composer', async () => {
  const screen = await render(<Composer draft="看" />)
  expect(names(screen)).toEqual(['更多'])
  setEnterSends(false)
  await expect.poll(() => names(screen)).toEqual(['发送'])
})

function drop(target: Element, type: 'drop' | 'paste', ...items: string[]) {
  const data = new DataTransfer()
  for (const item of items) {
    if (item.includes('.')) data.items.add(new File(['a'], item))
    else data.setData('text/plain', item)
  }
  const event = new Event(type, { bubbles: true, cancelable: true })
  Object.assign(event, { dataTransfer: data, clipboardData: data })
  target.dispatchEvent(event)
  return event.defaultPrevented
}

test('dropped and pasted files go along; where only pictures may, others don’t', async () => {
  const screen = await render(<Composer imagesOnly />)
  const field = screen.getByRole('textbox').element()
  expect(drop(field, 'drop', 'a.txt')).toBe(true)
  expect(calls.fail).toHaveBeenCalledWith('仅支持发送图片')
  drop(field, 'paste', 'a.HEIC', 'a.txt')
  expect(calls.add.mock.calls).toMatchObject([[[{ name: 'a.HEIC' }]]])
  expect(drop(field, 'paste')).toBe(false)
  // A spreadsheet gives a picture of its cells as well; the words are for the field.
  expect(drop(field, 'paste', 'cells.png', '订票')).toBe(false)
  expect(calls.add).toHaveBeenCalledTimes(2)
})

test.each([true, false])('while it is busy nothing can be pressed (Enter sends: %s)', async (enterSends) => {
  setEnterSends(enterSends)
  const clearReply = vi.fn()
  const props = {
    attachments: [attachment(), attachment({ key: 'b', ready: false, error: '上传失败' })],
    clearReply,
    reply: { author: { name: '林', kind: 'human' }, text: '几点？' },
  }
  const screen = await render(<Composer {...props} />)
  await screen.getByRole('button', { name: /^(更多|继续添加)$/ }).click()
  await expect.element(screen.getByRole('menu')).toBeVisible()
  await screen.rerender(<Composer {...props} busy />)
  await expect.element(screen.getByRole('menu')).not.toBeInTheDocument()
  const field = screen.getByRole('textbox')
  await expect.element(field).toBeDisabled()
  for (const one of screen.container.querySelectorAll('button')) if (one.textContent !== '提及') one.click()
  field.element().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  expect(drop(field.element(), 'drop', 'a.txt')).toBe(false)
  await expect.element(field).toBeVisible()
  expect(screen.getByRole('menu').elements()).toEqual([])
  for (const call of [...Object.values(calls), clearReply]) expect(call).not.toHaveBeenCalled()
})

test('its owner brings the caret back from talking', async () => {
  const screen = await render(<Composer draft="你好吗" />)
  await screen.getByRole('button', { name: '切换到语音' }).click()
  await screen.getByRole('button', { name: '提及' }).click()
  await userEvent.keyboard('们')
  await expect.element(screen.getByRole('textbox')).toHaveValue('你好们吗')
})

/*
 * Drives the package menu with keys and clicks in a small composer made of the menu, the editor
 * and the line break hook. The mocked load supplies the packages and onSend records what would be
 * sent, so a chosen package can be told from a sent sentence. Options come only after load settles
 * and React renders again, hence the polling.
 */
import { useRef, useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { SkillPackage } from '#shared/hosts/skillPackages.ts'
import { announce } from '#ui/announce.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { ComposerEditor } from './ComposerEditor.tsx'
import { type ComposerField, getComposerText } from './composerText.ts'
import { useLineBreak } from './useLineBreak.ts'
import { useSkillPackageMenu } from './useSkillPackageMenu.tsx'

// Vitest hoists this above the imports, so the menu gets the same mock that the first test reads.
vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))

const pack = (name: string, more: Partial<SkillPackage> = {}): SkillPackage => ({
  id: name,
  name,
  description: '',
  insertText: `@${name}`,
  available: true,
  scope: 'private',
  ...more,
})
/**
 * One inserts a text that differs from its name, and one can't be chosen without a sign-in.
 */
const packages = [
  pack('documents'),
  pack('Drawings', { insertText: '用画图技能' }),
  pack('mail', { available: false, unavailableReason: 'login' }),
]
const load = vi.fn()
const onSend = vi.fn()
beforeEach(() => {
  // The reset also drops one-time results that a test left unused; after it, load succeeds unless
  // a test queues something else.
  load.mockReset().mockResolvedValue({ errors: [], packages })
  onSend.mockReset()
})

function Composer() {
  const inputRef = useRef<ComposerField>(null)
  const [value, setValue] = useState('')
  const menu = useSkillPackageMenu({
    value,
    onChange: setValue,
    inputRef,
    scopeKey: 's',
    enabled: true,
    load,
  })
  useLineBreak(inputRef, true, () => {
    // A line break first goes to the menu, and the draft is sent only when pick returns something
    // falsy.
    if (!menu.pick()) onSend(value)
    return true
  })
  return (
    <>
      {menu.panel}
      <ComposerEditor
        inputRef={inputRef}
        value={value}
        placeholder="发消息"
        enterKeyHint="send"
        onDraft={(field) => {
          setValue(getComposerText(field))
          menu.syncSelection(field)
        }}
        onSelect={menu.syncSelection}
        onKeyDown={(event) => {
          // The menu sees the key first; an Enter that it handles must not reach onSend as well.
          if (menu.onKeyDown(event, false) || event.key !== 'Enter') return
          event.preventDefault()
          onSend(value)
        }}
      />
    </>
  )
}

async function compose() {
  const screen = await render(<Composer />)
  const field = screen.getByRole('textbox')
  await field.click()
  return { screen, field, options: screen.getByRole('option') }
}

test('the keys choose a package, and the caret goes on behind it', async () => {
  const { field, options } = await compose()
  await userEvent.keyboard('@')
  await expect.poll(() => options.elements().length).toBe(3)
  await userEvent.keyboard('D{ArrowDown}')
  await expect.poll(() => vi.mocked(announce).mock.lastCall).toEqual(['技能包 · Drawings'])
  await userEvent.keyboard('{Enter}')
  await expect.element(field).toHaveValue('用画图技能 ')
  await userEvent.keyboard('一张图')
  await expect.element(field).toHaveValue('用画图技能 一张图')
  expect(options.elements()).toEqual([])
  // One load serves the whole query, and the Enter that chose the package didn't send.
  expect([load.mock.calls.length, onSend.mock.calls.length]).toEqual([1, 0])
  await userEvent.keyboard('{Enter}')
  expect(onSend).toHaveBeenCalledWith('用画图技能 一张图')
})

test('a package that stands there already only moves the caret', async () => {
  const { field, options } = await compose()
  // Two steps left put the caret right behind the name, before the space, where the menu offers
  // that package again.
  await userEvent.keyboard('@documents 表{ArrowLeft}{ArrowLeft}')
  await expect.poll(() => options.elements().length).toBe(1)
  await userEvent.keyboard('{Enter}新')
  // Enter adds neither the name nor a space again but goes past the space that is there, so 新
  // lands before 表.
  await expect.element(field).toHaveValue('@documents 新表')
  await userEvent.keyboard('{End}格{Backspace}。')
  await expect.element(field).toHaveValue('@documents 新表。')
})

/** Some keyboards tell of no key and only put a line break in. */
const breakLine = async () => {
  // Cancelable, so that a handler can keep the break out of the field.
  const lineBreak = { inputType: 'insertLineBreak', bubbles: true, cancelable: true }
  document.activeElement!.dispatchEvent(new InputEvent('beforeinput', lineBreak))
}

test.each([
  ['Enter', 'fits no package', () => userEvent.keyboard('{Enter}')],
  ['a line break', 'fits no package', breakLine],
  ['Enter', 'has none to choose from', () => userEvent.keyboard('{Enter}')],
] as const)('%s sends a sentence that %s, once that is known', async (_, why, press) => {
  // The promise below replaces this at once when it is made, so the test decides when the list
  // arrives or fails.
  let settle = () => {}
  load.mockReturnValueOnce(
    new Promise((resolve, reject) => {
      settle = () =>
        why === 'fits no package' ? resolve({ errors: [], packages }) : reject(new Error('连接已断开'))
    }),
  )
  const { screen } = await compose()
  await userEvent.keyboard('@小满帮我看看周报')
  await press()
  // While the list is still loading, the sentence might yet fit a package, so the press must not
  // send it.
  expect(onSend).not.toHaveBeenCalled()
  settle()
  await expect.element(screen.getByText(/没有匹配的技能包|连接已断开/)).toBeVisible()
  await press()
  expect(onSend).toHaveBeenCalledWith('@小满帮我看看周报')
})

test('closed, it stays closed for the same letters', async () => {
  const { options } = await compose()
  await userEvent.keyboard('@do')
  await expect.poll(() => options.elements().length).toBe(1)
  await userEvent.keyboard('{Escape}')
  expect(options.elements()).toEqual([])
  await userEvent.keyboard('c')
  await expect.poll(() => options.elements().length).toBe(1)
  expect(dispatchBack()).toBe(true)
  await expect.poll(() => options.elements().length).toBe(0)
  // With the menu closed, nothing is left here to take the step back.
  expect(dispatchBack()).toBe(false)
})

test('what needs a sign-in can be seen but not chosen', async () => {
  const { screen, field } = await compose()
  await userEvent.keyboard('@ma')
  const mail = screen.getByRole('option', { name: /mail/ })
  await expect.element(mail).toHaveTextContent('需要登录')
  // With force the click doesn't wait for the option to be enabled, so it goes out even where it
  // should do nothing.
  await mail.click({ force: true })
  await expect.element(field).toHaveValue('@ma')
})

test('after a failure it can be tried again', async () => {
  // Only the first load fails; the retry gets the result set in beforeEach.
  load.mockRejectedValueOnce(new Error('连接已断开'))
  const { screen, options } = await compose()
  await userEvent.keyboard('@')
  await expect.element(screen.getByRole('alert')).toHaveTextContent('连接已断开')
  await screen.getByRole('button', { name: '重试' }).click()
  await expect.poll(() => options.elements().length).toBe(3)
})

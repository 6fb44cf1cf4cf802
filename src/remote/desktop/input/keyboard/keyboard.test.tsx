/*
 * Renders the keyboard panel in a real browser and checks which inputs it hands to send, and in
 * which order. A recorder turns the inputs into short strings, which the tests compare as a list.
 * Compositions and touches go through the browser's DevTools protocol, other changes through
 * simulated keys, editing commands or events made by hand. The first tests cover the field for the
 * phone's keyboard, the later ones the drawn keys and the height and closing of the panel.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import type { RemoteInput } from '../../protocol/remoteInput.ts'
import { finishRemoteField, focusedRemoteField, resetRemoteField } from '../remoteField.ts'
import { KeyboardPreference } from './KeyboardPreference.ts'
import { SoftKeyboard } from './SoftKeyboard.tsx'

interface Tools {
  send(method: 'Input.imeSetComposition', text: object): Promise<void>
  send(method: 'Input.insertText', text: { text: string }): Promise<void>
  send(method: 'Input.dispatchTouchEvent', touch: object): Promise<void>
}
const tools = cdp() as unknown as Tools

/** A key that goes down and up is written by its name alone. */
let sent: string[] = []
/**
 * A release is folded into the entry before it only if that is the same key going down. So C
 * within Ctrl becomes 'ControlLeft down', 'KeyC', 'ControlLeft up': Ctrl stays in two parts
 * because KeyC stands between them.
 */
const send = (input: RemoteInput) => {
  if (input.type === 'text') sent.push(`“${input.text}”`)
  else if (input.type !== 'key') sent.push(input.type)
  else if (!input.down && sent.at(-1) === `${input.code} down`) sent[sent.length - 1] = input.code
  else sent.push(`${input.code} ${input.down ? 'down' : 'up'}`)
}
const onClose = vi.fn()

// The tests find buttons and tabs by their Chinese names, so the locale has to be set before
// anything is rendered.
beforeEach(() => {
  setLocale('zh')
  sent = []
})
// One mock serves all the tests, and the one about closing counts its calls.
afterEach(() => onClose.mockClear())

/**
 * Makes a new preference at each call unless the changes bring one, so a test that needs the mode
 * or the measured height to outlast a rerender has to pass its own.
 */
const keyboard = (changes: Partial<Parameters<typeof SoftKeyboard>[0]> = {}) => (
  <SoftKeyboard
    platform="win32"
    send={send}
    connected
    onClose={onClose}
    preference={new KeyboardPreference()}
    layoutKey="standing"
    {...changes}
  />
)

/**
 * The panel renders the new mode and focuses its field within the click itself, which is why the
 * focused field can be asked for right after it.
 */
async function typeOn(platform = 'win32') {
  const screen = await render(keyboard({ platform }))
  await screen.getByRole('tab', { name: '输入法' }).click()
  const field = focusedRemoteField() as HTMLTextAreaElement
  expect(field).toBeDefined()
  return { screen, field }
}

/** As keyboards of phones change a field: nothing can be prevented, and no key is told. */
const change = (command: 'delete' | 'insertText' | 'insertLineBreak', text?: string) =>
  document.execCommand(command, false, text)

test('an input method writes what was chosen, once, and its keys delete it', async () => {
  const { screen } = await typeOn()
  const compose = (text: string) =>
    tools.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  // Each text replaces the composition before it, and none of them may be sent while it is still
  // open.
  for (const text of ['n', 'ni', 'ni hao']) await compose(text)
  await expect.element(screen.getByText('输入法组合中…')).toBeInTheDocument()
  expect(sent).toEqual([])
  await tools.send('Input.insertText', { text: '你好' })
  await userEvent.keyboard(' hi')
  // The bridge takes Backspace at keydown and presses it on the computer itself, so the field's
  // own text plays no part here.
  await userEvent.keyboard('{Backspace}{Backspace}')
  expect(sent).toEqual(['“你好”', '“ ”', '“h”', '“i”', 'Backspace', 'Backspace'])
})

test.each([
  ['is cut off goes nowhere', resetRemoteField, []],
  ['is ended by a tap goes over as it stands', finishRemoteField, ['“ni”']],
])('a composition that %s; the next one starts anew', async (_, end, brought) => {
  const { field } = await typeOn()
  const compose = { text: 'ni', selectionStart: 2, selectionEnd: 2 }
  // With 'a' already sent, finishing compares 'ani' with 'a' and sends just 'ni', while a reset
  // sends nothing of the composition.
  await userEvent.keyboard('a')
  await tools.send('Input.imeSetComposition', compose)
  end(field)
  expect(field.value).toBe('\u200b')
  await tools.send('Input.imeSetComposition', compose)
  await tools.send('Input.insertText', { text: '好' })
  expect(sent).toEqual(['“a”', ...brought, '“好”'])
})

/**
 * Several code points that are joined into one visible character, which one Backspace has to
 * remove.
 */
const family = '👨‍👩‍👧'

// After 'a', the first deletion is found by comparing the field with what was sent. The second
// finds nothing remembered and takes its Backspace from the input type. The zero-width space is
// put back each time, so that there is again something to delete.
test.each<[string, (field: HTMLTextAreaElement) => void, string[]]>([
  ['a deletion in an empty field', () => [change('delete'), change('delete')], ['Backspace', 'Backspace']],
  [
    'a deletion of what was typed, and beyond',
    () => [change('insertText', 'a'), change('delete'), change('delete')],
    ['“a”', 'Backspace', 'Backspace'],
  ],
  ['a line break', () => [change('insertText', 'a'), change('insertLineBreak')], ['“a”', 'Enter']],
  [
    'a correction of the last letters',
    (field) => {
      change('insertText', 'teh')
      // The zero-width space takes position 0 and 'teh' 1 to 4, so this selects 'eh'. The field
      // then reads 'the', which shares only 't' with what was sent: two Backspaces, then 'he'.
      field.setSelectionRange(2, 4)
      change('insertText', 'he')
    },
    ['“teh”', 'Backspace', 'Backspace', '“he”'],
  ],
  [
    'a picture of several parts, deleted as one',
    (field) => {
      change('insertText', `a${family}`)
      field.setSelectionRange(2, field.value.length)
      change('insertText', 'b')
    },
    [`“a${family}”`, 'Backspace', '“b”'],
  ],
  [
    'a long text, in pieces',
    (field) => {
      // More than the field may remember, so after sending it goes back to the zero-width space
      // alone, which is the length of 1.
      change('insertText', 'x'.repeat(5000))
      expect(field.value).toHaveLength(1)
    },
    [`“${'x'.repeat(4096)}”`, `“${'x'.repeat(904)}”`],
  ],
])('a phone’s keyboard brings over %s', async (_, type, expected) => {
  const { field } = await typeOn()
  type(field)
  expect(sent).toEqual(expected)
})

// A word has a shortcut of its own, with Alt on a Mac and Control elsewhere. A line is first
// selected up to its edge, then removed with Backspace in either direction.
test.each([
  ['win32', 'deleteWordBackward', ['ControlLeft down', 'Backspace', 'ControlLeft up']],
  ['darwin', 'deleteWordBackward', ['AltLeft down', 'Backspace', 'AltLeft up']],
  ['win32', 'deleteSoftLineForward', ['ShiftLeft down', 'End', 'ShiftLeft up', 'Backspace']],
  [
    'darwin',
    'deleteHardLineBackward',
    ['MetaLeft down', 'ShiftLeft down', 'ArrowLeft', 'ShiftLeft up', 'MetaLeft up', 'Backspace'],
  ],
])('on %s, %s presses the keys that do it there', async (platform, inputType, expected) => {
  const { field } = await typeOn(platform)
  // It has to be cancelable: the bridge otherwise leaves the keys to the input event that would
  // follow, and sends nothing here.
  const event = new InputEvent('beforeinput', { inputType, cancelable: true })
  field.dispatchEvent(event)
  expect(event.defaultPrevented).toBe(true)
  expect(sent).toEqual(expected)
})

test('a connected keyboard’s shortcuts and arrows go over as keys, a paste as its text', async () => {
  const { field } = await typeOn()
  // The plain letter is left to the field and comes as text. Control and Shift are passed over at
  // their own keydown; the bridge puts them around the key from the flags of its event.
  await userEvent.keyboard('a{Control>}c{/Control}{Shift>}{ArrowLeft}{/Shift}')
  expect(sent).toEqual([
    '“a”',
    'ControlLeft down',
    'KeyC',
    'ControlLeft up',
    'ShiftLeft down',
    'ArrowLeft',
    'ShiftLeft up',
  ])
  // The browser must be left to paste, since the text reaches the computer by way of the field.
  const paste = new KeyboardEvent('keydown', { code: 'KeyV', ctrlKey: true, cancelable: true })
  field.dispatchEvent(paste)
  expect(paste.defaultPrevented).toBe(false)
})

test('modifiers hold for one key, or until they are tapped again', async () => {
  const screen = await render(keyboard())
  const tap = (name: string) => screen.getByRole('button', { name, exact: true }).click()
  await tap('Ctrl')
  await tap('C')
  expect(sent).toEqual(['ControlLeft down', 'KeyC', 'ControlLeft up'])
  sent = []
  await tap('锁定组合键')
  await tap('Ctrl')
  await tap('C')
  expect(sent).toEqual(['ControlLeft down', 'KeyC'])
  await expect.element(screen.getByText('持续')).toBeVisible()
  // The locked Ctrl is still down at this point, and the new number makes the keyboard send the
  // release that was due.
  await screen.rerender(keyboard({ releaseVersion: 1 }))
  expect(sent).toEqual(['ControlLeft down', 'KeyC', 'ControlLeft up'])
  sent = []
  await tap('符号')
  await tap('!')
  // '?' needs Shift anyway, so with Shift tapped before it there must still be one Shift around
  // Slash, not two.
  await tap('Shift')
  await tap('?')
  expect(sent).toEqual([
    'ShiftLeft down',
    'Digit1',
    'ShiftLeft up',
    'ShiftLeft down',
    'Slash',
    'ShiftLeft up',
  ])
})

test('keys do nothing while the computer takes no input', async () => {
  const screen = await render(keyboard({ connected: false }))
  // Forced, because a click would otherwise wait for the disabled button to become enabled.
  await screen.getByRole('button', { name: 'Ctrl' }).click({ force: true })
  await screen.getByRole('button', { name: 'C', exact: true }).click({ force: true })
  expect(sent).toEqual([])
})

test('a key is tapped only by what came down on it', async () => {
  const screen = await render(keyboard())
  const key = (name: string) => screen.getByRole('button', { name, exact: true })
  await userEvent.dragAndDrop(key('A'), key('L'))
  // Both drags are released on L but began elsewhere, one on another key and one on plain text, so
  // neither may count.
  await userEvent.dragAndDrop(screen.getByText('组合键仅用于下一次按键'), key('L'))
  await key('S').click()
  expect(sent).toEqual(['KeyS'])
})

test('two quick thumbs lose no letter', async () => {
  const screen = await render(keyboard())
  // Touch points are given in the outer page's coordinates, while the test runs in a frame that
  // may be scaled. With the frame at 100 and shown at half size, a key centred at 40 is touched at
  // 100 + 40 * 0.5 = 120.
  const frame = window.frameElement!.getBoundingClientRect()
  const scale = frame.width / innerWidth
  const place = (name: string, id: number) => {
    const { left, top, width, height } = screen
      .getByRole('button', { name, exact: true })
      .element()
      .getBoundingClientRect()
    return { id, x: frame.left + (left + width / 2) * scale, y: frame.top + (top + height / 2) * scale }
  }
  const touch = (type: string, ...touchPoints: object[]) =>
    tools.send('Input.dispatchTouchEvent', { type, touchPoints })
  const [a, s] = [place('A', 1), place('S', 2)]
  await touch('touchStart', a)
  // S comes down while A is still held; neither tap may swallow the other.
  await touch('touchStart', a, s)
  await touch('touchEnd', a)
  await touch('touchEnd')
  await touch('touchStart', a)
  await touch('touchEnd')
  await touch('touchStart', s)
  await touch('touchEnd')
  await expect.poll(() => sent).toEqual(['KeyA', 'KeyS', 'KeyA', 'KeyS'])
})

test('a phone’s keyboard that is put away closes the panel; a turn of the phone does not', async () => {
  const preference = new KeyboardPreference()
  preference.choose('ime')
  const screen = await render(keyboard({ preference, imeHeight: 0 }))
  await screen.rerender(keyboard({ preference, imeHeight: 300 }))
  // The height is stored only after it has stayed the same for a moment, so this waits for it.
  await expect.poll(() => preference.snapshot().measured?.height).toBe(300)
  // The keyboard was up in 'standing', so a height of 0 in 'lying' isn't taken for putting it
  // away.
  await screen.rerender(keyboard({ preference, layoutKey: 'lying', imeHeight: 0 }))
  expect(onClose).not.toHaveBeenCalled()
  await screen.rerender(keyboard({ preference, imeHeight: 300 }))
  // A height on the way down: it is replaced before it could be stored, so 300 remains the
  // measured one.
  await screen.rerender(keyboard({ preference, imeHeight: 40 }))
  await screen.rerender(keyboard({ preference, imeHeight: 0 }))
  expect(onClose).toHaveBeenCalledOnce()
  expect(preference.snapshot().measured?.height).toBe(300)
})

test('the drawn keyboard takes the height of the phone’s', async () => {
  const preference = new KeyboardPreference()
  preference.measure('standing', 320)
  const screen = await render(keyboard({ preference, bottomSafeArea: 20 }))
  const panel = screen.getByRole('region', { name: '键盘' })
  const height = () => panel.element().getBoundingClientRect().height
  // The 46 that remain without a key area, and the measured 320 less the 20 of the safe area: 346.
  expect(height()).toBe(46 + 320 - 20)
  const phones = screen.getByRole('tab', { name: '输入法' }).element() as HTMLElement
  // A plain DOM click returns once its handlers are done, so the next line still reads the height
  // within the transition.
  phones.click()
  // It stays only for as long as the phone's takes to come up.
  expect(height()).toBe(46 + 320 - 20)
  await expect.poll(height).toBe(46)
})

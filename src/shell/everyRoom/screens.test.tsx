/*
 * Drives screens as a user would and checks what is easily lost on the way: the focus of a field
 * while sending, a half-written text, the room below the status bar, and keys held on a far
 * computer. The tables of composers, half-written texts and ways out supply the cases; `show`
 * mounts what their `open` returns, and `take` goes through the steps. The tests share one `here`,
 * whose faults are asked for at the end.
 */
import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { RemoteDesktopOverlay } from '#remote/desktop/entry/RemoteDesktopOverlay.tsx'
import { dispatchBack } from '#ui/layers/back.ts'
import { composers, halfWritten } from './testComposers.tsx'
import { button, nameOf, take, textOf } from './testControls.ts'
import { nothing, workbench } from './testRooms.tsx'
import { here, line, show } from './testShow.tsx'

test.each(Object.entries(composers))('%s keeps the keyboard up', async (_, composer) => {
  // Without `leads`, only a button that has no name may take the focus.
  const { after, leads = /^$/, open, press, steps } = composer
  line.letGo()
  const { unmount } = await show(await open(here))
  await take([...steps, [composer.field, '好的']])
  const field = document.activeElement!
  // Ancestors come before their descendants in document order, so the last match is the innermost
  // element that holds both the field and an enabled button.
  const bar = [...document.querySelectorAll('*')].findLast(
    (one) => one.contains(field) && one.querySelector('button:enabled'),
  )!
  const pressing = () => new MouseEvent('mousedown', { bubbles: true, cancelable: true })
  // dispatchEvent returns false once a listener has prevented the default. The buttons that remain
  // are those that would take the focus from the field, and with it the keyboard.
  const taking = [...bar.querySelectorAll('button:enabled')].filter((one) => one.dispatchEvent(pressing()))
  expect(taking.map(nameOf).filter((name) => !leads.test(name))).toEqual([])
  if (press) await button(press).click()
  else await userEvent.keyboard('{Enter}')
  if (!after) await expect.poll(() => textOf(field)).toBe('')
  await expect
    .poll(() => (after ? nameOf(document.activeElement!) : document.activeElement))
    .toBe(after ?? field)
  await unmount()
})

test.each(Object.entries(halfWritten))(
  'whoever comes back to %s writes on behind the last word',
  async (_, { detour, field, open, steps }) => {
    line.letGo()
    const draw = await open(here)
    let { unmount } = await show(draw)
    await take([...steps, [field, '今天见']])
    // Without a detour the screen is taken down and drawn anew, so the text has to outlive the
    // component; with one, the same screen stays mounted.
    if (!detour) {
      await unmount()
      ;({ unmount } = await show(draw))
    }
    await take(detour ?? steps)
    await expect.poll(() => textOf(document.activeElement!)).toBe('今天见')
    // Typing goes in at the caret, so the joined text shows that the caret stood at the end and
    // not before 今天见.
    await userEvent.keyboard('好吗')
    expect(textOf(document.activeElement!)).toBe('今天见好吗')
    await unmount()
  },
)

test('the header of a workbench keeps clear of the phone’s status bar', async () => {
  const { style } = document.documentElement
  style.setProperty('--safe-top', '47px')
  // The property sits on the root element, which other tests use too, so it is removed even when
  // this one fails.
  onTestFinished(() => void style.removeProperty('--safe-top'))
  line.letGo()
  const { unmount } = await show(await workbench(here))
  const top = () => document.querySelector('header button')?.getBoundingClientRect().top
  await expect.poll(top).toBeGreaterThanOrEqual(47)
  await unmount()
})

function putAway(hidden: boolean) {
  Object.defineProperty(document, 'hidden', { value: hidden, configurable: true })
  document.dispatchEvent(new Event('visibilitychange'))
}

/** What leads away from the picture of a far computer, and back. */
const waysOut: Record<string, readonly [leave: () => unknown, comeBack: () => unknown]> = {
  'another window': [() => window.dispatchEvent(new Event('blur')), nothing],
  'the phone put away': [() => putAway(true), () => putAway(false)],
  'a sheet': [() => take(['操作']), dispatchBack],
  'another display': [() => take([/^选择显示器/]), dispatchBack],
  'the keyboard': [() => take(['键盘']), dispatchBack],
  'the bars folded': [() => take(['收起工具栏']), () => take(['展开工具栏'])],
  'another way to point': [() => take(['切换控制模式']), () => take(['切换控制模式'])],
}

test('whoever leaves a far computer in any way leaves no key pressed there', async () => {
  line.letGo()
  // The default sort compares as text and puts 0 before 'KeyA'; reversed, the order is ['KeyA', 0]
  // whichever was pressed first.
  const held = async () =>
    [...((await here.order('remoteScreen', { device: 'pc-studio' })).held ?? [])].sort().reverse()
  const { unmount } = await show(() => (
    <RemoteDesktopOverlay ctl={here.ctl} hostId="pc-studio" hostLabel="Mac" onClose={nothing} />
  ))
  await expect.element(button('左键')).toBeEnabled()
  const hold = async () => {
    await take(['拖拽锁定'])
    // No keyup follows, so only leaving can release the key.
    document.body.dispatchEvent(new KeyboardEvent('keydown', { code: 'KeyA', bubbles: true }))
    await expect.poll(held).toEqual(['KeyA', 0])
  }
  // The overlay stays mounted for all ways, so each `comeBack` has to restore a state in which
  // `hold` works again.
  for (const [way, [leave, comeBack]] of Object.entries(waysOut)) {
    await hold()
    await leave()
    await expect.poll(held, { message: way }).toEqual([])
    await comeBack()
  }
  await hold()
  await unmount()
  await expect.poll(held).toEqual([])
})

test('the sandbox knew all that was asked', async () => expect(await here.faults()).toEqual([]))

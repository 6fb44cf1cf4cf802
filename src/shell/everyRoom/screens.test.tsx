import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { RemoteDesktopOverlay } from '#remote/desktop/entry/RemoteDesktopOverlay.tsx'
import { dispatchBack } from '#ui/layers/back.ts'
import { Opened, Over } from '#ui/layers/Over.tsx'
import { accountForms } from './testAccountForms.tsx'
import { composers } from './testComposers.tsx'
import {
  button,
  isUsable,
  looks,
  nameOf,
  take,
  textOf,
  typeOn,
  usableFields,
  usableNames,
} from './testControls.ts'
import { forms } from './testForms.tsx'
import { nextThings } from './testNextThings.tsx'
import { type Draw, nothing } from './testRooms.tsx'
import { signInHere } from './testScreenPhone.ts'
import { workForms } from './testWorkForms.tsx'

setLocale('zh')
const here = await signInHere()
const { line } = here

/** Draws a screen as large as a phone. */
const show = (draw: Draw) =>
  render(
    <div style={{ position: 'relative', display: 'flex', flexDirection: 'column', height: 844 }}>
      <Opened over={new Over(true)}>{(_, close) => draw(close)}</Opened>
    </div>,
  )

/** How the screen looks once all has come. */
async function settled() {
  for (let before = ''; ; before = looks().join()) {
    await new Promise((resolve) => setTimeout(resolve, 400))
    const isComing = line.open > 0 || /(加载|读取)\S*中/.test(before)
    if (!isComing && looks().join() === before) return looks()
  }
}

/** These do no harm while something is on its way. */
const harmless = /^(取消|关闭|返回|显示|隐藏|…)/
const more = '然后'

test.each(Object.entries({ ...accountForms, ...forms, ...workForms }))(
  '%s: nothing is sent twice, and nothing typed in vain',
  async (_, form) => {
    const { also = /^$/, isTold = true, mayLeave, open, press, steps = [] } = form
    line.letGo()
    const { unmount } = await show(await open(here))
    await take(steps)
    const send = button(press)
    await expect.element(send).toBeEnabled()
    const before = usableNames()
    const texts = usableFields().map(textOf)
    const wrong = new Set<string>()

    for (const refused of isTold ? [true, false] : [false]) {
      const sending = send.element()
      line.hold()
      await send.click()
      await expect.poll(() => line.asked).not.toEqual([])
      if (isUsable(sending)) wrong.add('one can press it again')
      const pressed = usableNames().filter((name) => !harmless.test(name) && !also.test(name))
      if (pressed.length > 0) wrong.add(`one can press ${pressed}`)
      for (const form of document.querySelectorAll('form')) {
        const before = [...line.asked]
        form.requestSubmit()
        // Some find out something about the phone first.
        for (let turns = 0; turns < 5; turns++) await new Promise((resolve) => setTimeout(resolve))
        // The screen may go on reading.
        const isAgain = (request: string) => !request.startsWith('GET') && before.includes(request)
        if (line.asked.slice(before.length).some(isAgain)) wrong.add(`sent again: ${line.asked}`)
      }
      const fields = usableFields().filter((field) => field.getAttribute('type') !== 'search')
      if (!refused) for (const field of fields) typeOn(field, more)
      if (refused && !mayLeave) dispatchBack()
      line.letGo({ refused })
      if (refused) {
        await expect.poll(usableNames).toEqual(expect.arrayContaining(before))
        expect(usableFields().map(textOf)).toEqual(texts)
        continue
      }
      await line.rests()
      await expect.poll(() => document.querySelector('[aria-busy=true]')).toBeNull()
      const isKept = fields.length === 0 || usableFields().some((field) => textOf(field)?.endsWith(more))
      if (!isKept) wrong.add('typed in vain')
    }
    await unmount()
    expect([...wrong]).toEqual([])
  },
)

test.each(Object.entries(nextThings))('%s looks like one that is opened afresh', async (_, thing) => {
  line.letGo()
  const seen: string[][] = []
  for (const steps of [thing.steps, thing.detour]) {
    // Some places are remembered.
    localStorage.clear()
    const { unmount } = await show(await thing.open(here))
    await take(steps)
    if (seen[0]) await expect.poll(looks).toEqual(seen[0])
    else seen.push(await settled())
    await unmount()
  }
})

test.each(Object.entries(composers))('%s keeps the keyboard up', async (_, composer) => {
  const { after, leads = /^$/, open, press, steps } = composer
  line.letGo()
  const { unmount } = await show(await open(here))
  await take([...steps, [composer.field, '好的']])
  const field = document.activeElement!
  const bar = [...document.querySelectorAll('*')].findLast(
    (one) => one.contains(field) && one.querySelector('button:enabled'),
  )!
  const pressing = () => new MouseEvent('mousedown', { bubbles: true, cancelable: true })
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
  const held = async () =>
    [...((await here.order('remoteScreen', { device: 'pc-studio' })).held ?? [])].sort().reverse()
  const { unmount } = await show(() => (
    <RemoteDesktopOverlay ctl={here.ctl} hostId="pc-studio" hostLabel="Mac" onClose={nothing} />
  ))
  await expect.element(button('左键')).toBeEnabled()
  const hold = async () => {
    await take(['拖拽锁定'])
    document.body.dispatchEvent(new KeyboardEvent('keydown', { code: 'KeyA', bubbles: true }))
    await expect.poll(held).toEqual(['KeyA', 0])
  }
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

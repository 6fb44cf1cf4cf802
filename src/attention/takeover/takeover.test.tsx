/*
 * Drives the takeover card and the secret input sheet in a browser, with a mock in place of the
 * computer. openCard renders the card with a command that answers each call with the same
 * successful frame and collects the input it is given. The tests then take over, type, tap or
 * leave, and compare what was sent and in which order. Two of them replace the command's behaviour
 * midway, to delay its answers or withhold them.
 */
import { expect, test, vi } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { BrowserTakeoverCard } from './BrowserTakeoverCard.tsx'
import { SecretInputSheet } from './SecretInputSheet.tsx'

setLocale('zh')

const button = (name: string) => page.getByRole('button', { name })
const pixel =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

async function openCard(kind = 'text') {
  const inputs: Record<string, unknown>[] = []
  const command = vi.fn(async (method: string, params: object): Promise<unknown> => {
    if (method.endsWith('input')) inputs.push((params as { input: Record<string, unknown> }).input)
    // One reply serves claiming, looking, input and completing alike, so the mock needs no
    // branches. Version 3 together with direct is what readTakeoverFrame demands before it sets
    // canTouch.
    const frame = {
      frameId: 'f1',
      url: 'https://example.org/',
      width: 800,
      height: 600,
      dataUrl: pixel,
      capabilities: { version: 3, direct: true, edit: true },
      inputTargets: [{ id: 'name', kind, x: 0.25, y: 0.25, width: 0.5, height: 0.5 }],
      focusedTargetId: 'name',
    }
    return { ok: true, leaseId: 'l1', applied: true, completed: true, frame }
  })
  const told = { onCompleted: vi.fn(), onHandled: vi.fn(), onBack: vi.fn() }
  // Each card gets an id of its own, so no two tests share a request.
  const request = { id: crypto.randomUUID(), url: 'https://example.org/', tabId: 'b-1' }
  const card = { host: 'pc', hostLabel: 'Studio', isOnline: true, request, command, instructions: '请登录' }
  const screen = await render(<BrowserTakeoverCard {...card} {...told} />)
  return { screen, command, inputs, ...told }
}

test('what is typed goes to the page once, and none of it stays on the phone', async () => {
  const { inputs, onBack, onCompleted } = await openCard()
  await button('接管电脑端浏览器').click()
  const field = page.getByRole('textbox', { name: '网页输入' })
  await field.click()
  // Escape is meant for the page here; the check of onBack below fails if it closes the card
  // instead.
  await userEvent.keyboard('a{Backspace}{Escape}')
  const element = field.element() as HTMLInputElement
  const say = (type: string, more: InputEventInit = {}) =>
    element.dispatchEvent(
      type === 'input'
        ? new InputEvent(type, { bubbles: true, ...more })
        : new CompositionEvent(type, { bubbles: true, data: more.data ?? '' }),
    )
  // A word as an input method delivers it: the draft 'ni' is still being composed and must not be
  // sent. The finished '你' is reported twice, by compositionend and by the input event after it,
  // yet may reach the page just once.
  say('compositionstart')
  say('input', { data: 'ni', isComposing: true })
  say('compositionend', { data: '你' })
  say('input', { data: '你' })
  // In WebKit the Enter that ends the word comes after it.
  element.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', keyCode: 229, bubbles: true }))
  // An edit carries either text or the name of a key, so one list shows both kinds in the order
  // they were sent.
  const typed = () => inputs.flatMap(({ type, text, key }) => (type === 'edit' ? [text ?? key] : []))
  await vi.waitFor(() => expect(typed()).toEqual(['a', 'Backspace', 'Escape', '你']))
  expect(onBack).not.toHaveBeenCalled()
  expect(element.value).toBe('')
  // The click on the field reaches the page as one touch. Moves are left out because their number
  // doesn't matter here.
  const phases = inputs.flatMap(({ type, phase }) => (type === 'direct' && phase !== 'move' ? [phase] : []))
  expect(phases).toEqual(['start', 'end'])
  await button('交回 AI').click()
  await vi.waitFor(() => expect(onCompleted).toHaveBeenCalledOnce())
})

test('pasted lines stay apart where the page’s field has several', async () => {
  const { inputs } = await openCard('multiline')
  await button('接管电脑端浏览器').click()
  const field = page.getByRole('textbox', { name: '网页输入' })
  await field.click()
  const clipboardData = new DataTransfer()
  // The line break goes in as \r\n and has to come out as a single \n.
  clipboardData.setData('text/plain', '幸福路 1 号\r\n302 室')
  field
    .element()
    .dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  // The click on the field has already sent input of its own, so the last entry is the one to
  // compare.
  await vi.waitFor(() => expect(inputs.at(-1)).toMatchObject({ text: '幸福路 1 号\n302 室' }))
})

test('a word that is still being composed comes before whatever is pressed next', async () => {
  const { command, onCompleted } = await openCard()
  await button('接管电脑端浏览器').click()
  const field = page.getByRole('textbox', { name: '网页输入' })
  // The browser's debugging protocol opens a genuine composition and leaves it unfinished, which
  // dispatched events can't do.
  const tools = cdp() as unknown as { send(method: string, params: object): Promise<void> }
  const compose = (text: string) =>
    tools.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  // Reduces the calls to what matters for their order: the text sent, 'start' for a touch, and
  // 'complete'. Other calls and phases vanish. It is a function so that waitFor reads the calls
  // anew each time.
  const done = () =>
    command.mock.calls.flatMap(([method, params]) => {
      const { text, phase } = (params as { input?: Record<string, unknown> }).input ?? {}
      return method.endsWith('complete') ? ['complete'] : text || phase === 'start' ? [text ?? phase] : []
    })
  await field.click()
  await compose('hello')
  // The tap has to push the unfinished word out first: 'start' from the click on the field, then
  // 'hello', then 'start' from this tap.
  await page.getByAltText('浏览器实时画面').click({ force: true, position: { x: 5, y: 5 } })
  await vi.waitFor(() => expect(done()).toEqual(['start', 'hello', 'start']))

  await field.click()
  // What is typed waits for a look at the page.
  const answer = command.getMockImplementation()!
  let show = () => {}
  const isShown = new Promise<void>((resolve) => {
    show = resolve
  })
  // Calls ending in 'frame' hang until show runs, while the others are answered at once. The
  // button is therefore pressed while looks at the page are still held back, and completing must
  // not overtake the word.
  command.mockImplementation(async (method, params) => {
    if (method.endsWith('frame')) await isShown
    return answer(method, params)
  })
  await compose('world')
  await button('交回 AI').click()
  show()
  await vi.waitFor(() => expect(onCompleted).toHaveBeenCalledOnce())
  // The first three entries come from the first half of the test.
  expect(done().slice(3)).toEqual(['start', 'world', 'complete'])
})

test('Back leaves at once, whatever the computer does, and the browser is let go', async () => {
  const { screen, command, onBack } = await openCard()
  await button('接管电脑端浏览器').click()
  await expect.element(page.getByAltText('浏览器实时画面')).toBeVisible()
  // From here on no command is ever answered, so leaving can't depend on a reply.
  command.mockImplementation(() => new Promise(() => {}))
  expect(dispatchBack()).toBe(true)
  expect(onBack).toHaveBeenCalledOnce()
  await screen.unmount()
  // The release has to be the last thing sent, although its answer never comes either.
  expect(command.mock.lastCall?.[0]).toBe('browser.takeover.release')
})

test('a private value is sent as it was typed, by Enter too, and never an empty one', async () => {
  const onAnswer = vi.fn()
  // The sheet doesn't keep the value itself: onChange does nothing here, so a new value arrives by
  // rendering again.
  const sheet = (value: string) => (
    <SecretInputSheet
      request={{ question: '验证码', secret: true, options: [{ value: 'no-secret', label: 'no-secret' }] }}
      value={value}
      onChange={() => {}}
      onAnswer={onAnswer}
      onMinimize={closeWith(() => {})}
      onTakeover={() => {}}
    />
  )
  const screen = await render(sheet(''))
  await expect.element(button('安全提交')).toBeDisabled()
  await screen.rerender(sheet(' 42 '))
  const field = page.getByRole('textbox', { name: '私密输入' })
  await expect.element(field).toHaveAttribute('type', 'password')
  await field.click()
  // Enter is pressed again until an answer arrives, so there may be several; that is why just the
  // first is compared below.
  await vi.waitFor(async () => {
    await userEvent.keyboard('{Enter}')
    expect(onAnswer).toHaveBeenCalled()
  })
  // The spaces around 42 belong to the value and must not be trimmed.
  expect(onAnswer.mock.calls[0]).toEqual([{ selected: [], freeText: ' 42 ' }])
})

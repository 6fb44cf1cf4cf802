/*
 * Tests the chat settings against a fake relay whose replies can be changed while the page is up.
 * They cover a setting that can't be read at first, a change whose request fails in two ways, and
 * the count of blocked people after their list closes. The relay's replies object is the shared
 * state: changing an entry decides what the next request gets.
 */
import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { testRelay } from '#relay/testRelay.ts'
import type { MePage } from '../pages.ts'
import { ChatSettingsPage } from './ChatSettingsPage.tsx'

const blocks = 'GET /app/im/blocks'

// The Enter setting is kept on the device, so one test's choice would otherwise carry over into
// the next.
beforeEach(() => {
  localStorage.clear()
  setLocale('zh')
})

test('whether the next message is guessed can be chosen as soon as the relay is back', async () => {
  // There is no reply for the suggestion setting yet, so reading it fails and the message appears.
  const { ctl: signedIn, replies, restoreLink } = testRelay('ye', { [blocks]: { blocks: [] } })
  const ctl = Object.assign(signedIn, { changes: new Changes() }) as unknown as MultiNodeController
  await render(<ChatSettingsPage ctl={ctl} onOpen={() => {}} onBack={() => {}} />)
  const failure = page.getByText('设置未保存或无法读取，请稍后重试')
  await expect.element(failure).toBeVisible()
  // The reply has to be in place before the link comes back, as the return of the link is what
  // makes the page read again.
  replies['GET /account/next-message-suggestion'] = { enabled: true }
  restoreLink()
  await expect.element(page.getByRole('switch', { name: /^下一句建议/ })).toBeChecked()
  await expect.element(failure).not.toBeInTheDocument()
})

test.each([
  ['that the relay has though its answer got lost shows', true],
  ['that the relay refuses doesn’t, and that is told', false],
])('a choice about guessed messages %s', async (_, isTaken) => {
  const setting = 'GET /account/next-message-suggestion'
  const { ctl: signedIn, replies } = testRelay('ye', {
    [blocks]: { blocks: [] },
    [setting]: { enabled: false },
    'PATCH /account/next-message-suggestion': () => {
      // The stored value is set before the request fails. With 502 the relay has taken the choice
      // and only the answer is lost; with 403 the setting stays off.
      replies[setting] = { enabled: isTaken }
      return isTaken ? 502 : 403
    },
  })
  const ctl = Object.assign(signedIn, { changes: new Changes() }) as unknown as MultiNodeController
  await render(<ChatSettingsPage ctl={ctl} onOpen={() => {}} onBack={() => {}} />)
  const guesses = page.getByRole('switch', { name: /^下一句建议/ })
  await expect.element(guesses).toBeEnabled()
  await guesses.click()
  const isOn = () => (guesses.element() as HTMLInputElement).checked
  const isTold = () => page.getByText('设置未保存或无法读取，请稍后重试').elements().length > 0
  // Both are compared together: a taken choice gives on and no message, a refused one off and a
  // message. Before the click both are false, which matches neither case.
  await expect.poll(() => [isOn(), isTold()]).toEqual([isTaken, !isTaken])
})

test('Enter sends until the user wants lines of it, and people let in again are counted out', async () => {
  const { ctl: signedIn, replies } = testRelay('ye', {
    [blocks]: { blocks: [{ username: 'ming' }, { username: 'zhou' }] },
  })
  const ctl = Object.assign(signedIn, { changes: new Changes() }) as unknown as MultiNodeController
  // The over prop stands for the page lying on top, so rendering with 'blocked' and then without
  // it plays opening and closing the list.
  const settings = (over?: MePage) => (
    <ChatSettingsPage ctl={ctl} over={over} onOpen={() => {}} onBack={() => {}} />
  )
  const shown = await render(settings())
  const enter = page.getByRole('switch', { name: /^回车发送/ })
  await expect.element(enter).toBeChecked()
  await enter.click()
  await expect.element(page.getByText('回车换行;打字时「+」变成发送钮')).toBeVisible()

  await expect.element(page.getByRole('button', { name: '黑名单 2' })).toBeVisible()
  await shown.rerender(settings('blocked'))
  // Changed while the list is open. The page can show 1 only if closing makes it ask again.
  replies[blocks] = { blocks: [{ username: 'ming' }] }
  await shown.rerender(settings())
  await expect.element(page.getByRole('button', { name: '黑名单 1' })).toBeVisible()
})

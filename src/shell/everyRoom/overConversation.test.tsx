/*
 * Opens the browser dialog from the menu of an assistant's chat, then pauses and unpauses that
 * chat through its `paused` prop, and checks that the dialog leaves and stays away. The test
 * steers the mounted component from outside: each render of Conversation puts its state setter
 * into `leave`, so nothing can call `leave` before the first render.
 */
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AgentChatScreen } from '#agent/chat/AgentChatScreen.tsx'
import { setLocale } from '#i18n/locale.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { withAssistants } from './testAssistants.tsx'
import { nothing } from './testRooms.tsx'
import { signInHere } from './testScreenPhone.ts'

setLocale('zh')
const here = await signInHere()
let leave: (isLeft: boolean) => void

function Conversation() {
  const [isLeft, setIsLeft] = useState(false)
  leave = setIsLeft
  const place = { host: 'pc-studio', id: 'workspace-main', world: 'workspace', paused: isLeft } as const
  return (
    <div style={{ position: 'relative', display: 'flex', flexDirection: 'column', height: 844 }}>
      <AgentChatScreen ctl={here.ctl} {...place} onBack={nothing} />
    </div>
  )
}

test('the assistant’s browser goes with its conversation, and doesn’t come back by itself', async () => {
  const draw = await withAssistants(here.ctl, () => <Conversation />)
  await render(draw(closeWith(nothing)))
  await page.getByRole('button', { name: '更多', exact: true }).first().click()
  await page.getByRole('menuitem', { name: /浏览器/ }).click()
  const browser = page.getByRole('dialog')
  await expect.element(browser).toBeVisible()
  leave(true)
  await expect.element(browser).not.toBeInTheDocument()
  // The next line looks only once, without waiting. flushSync has the unpaused chat rendered by
  // then, so a dialog that came straight back would be seen.
  flushSync(() => leave(false))
  expect(browser.elements()).toEqual([])
})

/*
 * Opens the real menu for a code session on a cloud host, first without and then with the flag
 * that says its browser can be shown, and checks the browser item's label and whether it can be
 * chosen.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { TestPhone } from '../testComputer.ts'
import { ConversationMoreMenu } from './ConversationMoreMenu.tsx'

// The items are looked up by their Chinese names, so the locale must be set before anything
// renders.
setLocale('zh')

test('the browser is offered in the cloud’s sessions with code once the cloud can show it', async () => {
  const phone = new TestPhone()
  const nothing = () => {}
  const openMenu = async (flags: object) => {
    const moduleHosts = [{ device: 'cloud-1', online: true, ...flags }]
    // The menu looks at the flag only for a host within reach, hence the fixed answer.
    Object.assign(phone.computer.ctl, { moduleHosts, reachOf: () => 'there' })
    const menu = (
      <ConversationMoreMenu
        ctl={phone.computer.ctl as unknown as MultiNodeController}
        chat={phone.create({ host: 'cloud-1' })}
        onFiles={nothing}
        onNewTopic={nothing}
        onBrowser={nothing}
        onSettings={nothing}
        onApi={nothing}
      />
    )
    const screen = await render(menu)
    await screen.getByRole('button', { name: '更多' }).click()
    return screen
  }

  const older = await openMenu({})
  await expect
    .element(older.getByRole('menuitem', { name: '浏览器（请连接或升级云 Nimbra）' }))
    .toBeDisabled()
  // Taken down first, so that only one button with this name is on the page when the second menu
  // opens.
  await older.unmount()
  const newer = await openMenu({ cloudCodeBrowser: 1 })
  // Exact, because the disabled item's longer label begins with the same word.
  await expect.element(newer.getByRole('menuitem', { name: '浏览器', exact: true })).toBeEnabled()
})

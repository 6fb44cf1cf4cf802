/*
 * Works on the sandbox's computer through the app's remote desktop and compares the result with
 * the state of the simulated screen. `RemoteDesktop` opens the session and plays the fingers;
 * `expectScreen` and `screen()` tell what the computer received. The tests cover pointer and
 * typing, leaving by keyboard, releasing whatever is held, reconnecting and changing the display.
 */
import { expect, test } from './fixture.ts'
import { RemoteDesktop } from './RemoteDesktop.ts'

test('a computer is worked on with fingers and by typing', async ({ signedIn: page, account, sandbox }) => {
  const desktop = await new RemoteDesktop(page, sandbox, account.username).open()
  // A finger that rests for a moment would drag.
  await Promise.all([desktop.press([100, 300]), desktop.slide([139, 300]), desktop.slide([178, 300])])
  await desktop.lift()
  // By default `toBeCloseTo` goes by two digits, so a value less than 0.005 away from 0.7 passes.
  await expect.poll(() => desktop.screen().pointer.x).toBeCloseTo(0.7)
  await desktop.tap([100, 300])
  await desktop.tap([100, 300], [180, 300])
  // A tap with one finger arrives as button 0, one with two fingers as button 2.
  await expect.poll(() => desktop.screen().clicks.map(({ button }) => button)).toEqual([0, 2])

  await desktop.button('键盘').click()
  await page.getByRole('tab', { name: '输入法' }).click()
  // Inserts the text without key events, the way an input method does, whereas `type` below
  // presses keys.
  await page.keyboard.insertText('你好')
  await page.keyboard.type(' hello')
  // Two deletions turn ` hello` into ` hel`, and the inserted characters before it stay.
  await page.keyboard.press('Backspace')
  await page.keyboard.press('Backspace')
  await desktop.expectScreen({ text: '你好 hel' })

  await page.getByRole('tab', { name: '电脑键盘' }).click()
  // Control is tapped, not held, and has to last until the next key; afterwards nothing may remain
  // held.
  await desktop.button('Control').click()
  await desktop.button('C').click()
  await desktop.expectScreen({ shortcut: 'ControlLeft + KeyC', held: [] })

  // Back closes the keyboard first, and the desktop on the second press.
  await page.goBack()
  await expect(page.getByRole('tab', { name: '电脑键盘' })).toBeHidden()
  await page.goBack()
  await expect(page.getByRole('navigation')).toBeVisible()
  await desktop.expectScreen({ sessions: [] })
})

test('a keyboard alone is enough, and gets out again', async ({ signedIn: page, account, sandbox }) => {
  const desktop = await new RemoteDesktop(page, sandbox, account.username).open()
  const { keyboard } = page
  await desktop.button('收起工具栏').click()
  await page.getByRole('application').focus()
  // Tab belongs to the computer while the picture has the focus. The check of the focus below
  // would fail if it moved on within the app.
  await keyboard.press('Tab')
  await keyboard.type('ab')
  await desktop.expectScreen({ text: 'ab' })
  await expect(page.getByRole('application')).toBeFocused()

  // The way out of the picture: the focus goes to the toolbar, here reopened by it, and the keys
  // of the combination must not stay down on the computer.
  await keyboard.press('Control+Alt+Home')
  await expect(desktop.button('关闭远程桌面')).toBeFocused()
  await desktop.expectScreen({ held: [] })
  // Each poll presses Tab once more until the named button has the focus, so the names have to
  // stand in the order of the toolbar.
  for (const name of ['收起工具栏', '切换控制模式', '键盘'])
    await expect
      .poll(async () => {
        await keyboard.press('Tab')
        return desktop.button(name).evaluate((button) => button === document.activeElement)
      })
      .toBe(true)
  await keyboard.press('Enter')
  await page.getByRole('tab', { name: '输入法' }).click()
  await keyboard.press('Control+Alt+Home')
  await keyboard.press('Enter')
  await expect(page.getByRole('navigation')).toBeVisible()
  await desktop.expectScreen({ text: 'ab', sessions: [] })
})

test('nothing stays held on the computer', async ({ signedIn: page, account, sandbox }) => {
  const desktop = await new RemoteDesktop(page, sandbox, account.username).open()
  // Compares the complete list of what is down: numbers are mouse buttons, strings are key codes,
  // and no argument means nothing is held.
  const isHeld = (...held: (string | number)[]) => desktop.expectScreen({ held })

  await desktop.button('拖拽锁定').click()
  await isHeld(0)
  // Opening the menu releases the locked button, and the lock itself must be off when the menu is
  // closed again.
  await desktop.button('操作').click()
  await isHeld()
  await page.goBack()
  await expect(desktop.button('拖拽锁定')).toHaveAttribute('aria-pressed', 'false')

  await desktop.press([100, 300])
  await isHeld(0)
  // The phone is turned while the finger still rests on it. The release has to come from the turn,
  // as the finger is lifted later.
  await page.setViewportSize({ width: 844, height: 390 })
  await isHeld()
  await desktop.lift()

  await page.keyboard.down('a')
  await isHeld('KeyA')
  // Stands for the window losing the focus. No key-up has been sent for `a`, so the app must
  // release it on its own.
  await page.evaluate(() => window.dispatchEvent(new Event('blur')))
  await isHeld()

  await desktop.button('键盘').click()
  // The picture moves so that the pointer stays in sight.
  await expect(page.getByRole('application').locator('svg')).toBeInViewport({ ratio: 1 })
  await desktop.button('锁定组合键').click()
  await desktop.button('Shift').click()
  await isHeld('ShiftLeft')
  // Closing the keyboard must let go of a locked Shift too.
  await desktop.button('键盘').click()
  await isHeld()
})

test('a lost connection comes back by itself, and in the end when asked to', async ({
  signedIn: page,
  account,
  sandbox,
}) => {
  const desktop = await new RemoteDesktop(page, sandbox, account.username).open()
  for (const attempt of [1, 2]) {
    // Listening starts before the connection is dropped, since the message may be gone again
    // quickly.
    const isTold = await desktop.listenFor(`连接中断，正在重连 (${attempt}/2)…`)
    desktop.order('remoteConnection', { event: 'drop' })
    await isTold()
    // Connecting again doesn't start the count anew: the second drop is still told as 2/2.
    await desktop.expectConnected()
  }
  // With both attempts used up, the third drop leads to a message and a button instead.
  desktop.order('remoteConnection', { event: 'drop' })
  await expect(page.getByText('暂时无法连接')).toBeVisible()
  await desktop.button('重新连接').click()
  await desktop.expectConnected()
})

test('another display, quality and frame rate are shown as soon as they are chosen', async ({
  signedIn: page,
  account,
  sandbox,
}) => {
  const desktop = await new RemoteDesktop(page, sandbox, account.username).open()
  await desktop.button('操作').click()
  await desktop.button(/^画质与帧率/).click()
  await page.getByRole('radio', { name: '60 fps' }).click()
  await desktop.button(/^标清/).click()
  await desktop.expectScreen({
    sessions: [{ displayId: 'built-in', quality: 'standard', frameRate: 60, isConnected: true }],
  })

  // Measures the toolbar so that the swipe starts relative to it, whatever the size of the screen.
  const { x, y, width } = (await page.getByRole('toolbar').boundingBox())!
  const middle = x + width / 2
  // Moves the finger up by 50 pixels in total, from 70 to 20 below the toolbar's upper edge, which
  // switches to the other display.
  await desktop.press([middle, y + 70])
  await desktop.slide([middle, y + 40])
  await desktop.slide([middle, y + 20])
  await desktop.lift()
  await expect.poll(() => desktop.screen().sessions[0]?.displayId).toBe('upright')
  // The swipe must not be taken for a wish to open the keyboard.
  await expect(desktop.button('关闭键盘')).toBeHidden()

  // Has the sandbox refuse the coming change; the one after it succeeds and must take the message
  // away.
  desktop.order('remoteDesktop', { nextChange: 'refused' })
  await desktop.button('选择显示器').click()
  await desktop.button(/^Built-in Display/).click()
  const refusal = page.getByText('电脑暂时无法切换。')
  await expect(refusal).toBeVisible()
  await desktop.button('选择显示器').last().click()
  await desktop.button(/^显示器 2/).click()
  await expect(refusal).toBeHidden()
})

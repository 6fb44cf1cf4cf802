/*
 * Renders the whole remote desktop view in a browser, with a command that fails, and checks how it
 * may be left. On a friend's computer that is being assisted, Escape brings up a question first;
 * in the other cases it closes at once. Two further tests use the same start to look at the
 * keyboard bar and the mode button.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { cleanup, render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { bottomBars } from '#ui/KnownElements.ts'
import { LeavingContext } from '#ui/layers/leaving.ts'
import { RemoteDesktopView } from './RemoteDesktopView.tsx'

setLocale('zh')

/**
 * Comes back after one Escape. With assistance under way the question is therefore still open, and
 * a test that wants to use the view has to cancel it first. A friend's computer with isAssisting
 * false stands for one that is lost.
 */
async function open(isFriends: boolean, isAssisting = isFriends) {
  const onClose = vi.fn()
  const onLedAway = vi.fn(() => () => {})
  await render(
    <LeavingContext value={{ onBack: () => () => {}, onLedAway }}>
      <RemoteDesktopView
        hostLabel="Mac"
        computer={{ name: '林夏 的电脑', isFriends }}
        command={async () => ({ ok: false, message: '屏幕已锁定' })}
        onBack={() => () => {}}
        isAssisting={() => isAssisting}
        screen={{ displayRotation: 0 }}
        fullscreen={false}
        fullscreenNotice={undefined}
        onFullscreenChange={() => {}}
        onClose={onClose}
      />
    </LeavingContext>,
  )
  // This button shows that the failed command has been dealt with; an Escape before that would
  // test another state.
  await expect.element(page.getByRole('button', { name: '重新连接' })).toBeVisible()
  await userEvent.keyboard('{Escape}')
  return { onClose, onLedAway }
}

test('neither one Back nor a notification ends the assistance on a friend’s computer, also after a failure', async () => {
  const { onClose, onLedAway } = await open(true)
  expect(onLedAway).toHaveBeenCalled()
  await page.getByRole('button', { name: '取消' }).click()
  expect(onClose).not.toHaveBeenCalled()
  // Cancelling has not used up the question: the next Escape brings it back, and now it is
  // confirmed.
  await userEvent.keyboard('{Escape}')
  await page.getByRole('button', { name: '结束协助' }).click()
  await expect.poll(() => onClose.mock.calls).toHaveLength(1)
})

test('one’s own computer is left at once, and so is a friend’s that is lost', async () => {
  const { onClose, onLedAway } = await open(false)
  expect(onClose).toHaveBeenCalledOnce()
  expect(onLedAway).not.toHaveBeenCalled()
  // The first view has to go, or the button waited for in open would be there twice.
  await cleanup()
  expect((await open(true, false)).onClose).toHaveBeenCalledOnce()
})

test('what floats over the app learns where the keyboard begins', async () => {
  await open(true)
  await page.getByRole('button', { name: '取消' }).click()
  await page.getByRole('button', { name: '键盘', exact: true }).click()
  const keyboard = page.getByRole('region', { name: '键盘' })
  await expect.element(keyboard).toBeVisible()
  // It is the parent of the keyboard's region that is registered as a bottom bar, not the region
  // itself.
  expect(bottomBars.snapshot().elements).toContain(keyboard.element().parentElement)
})

test('the button that changes the mode says which one is on', async () => {
  await open(true)
  await page.getByRole('button', { name: '取消' }).click()
  const change = page.getByRole('button', { name: '切换控制模式' })
  // The mode starts as mouse, and one click leads to touch. The button's name stays the same
  // meanwhile, and its description tells the mode.
  for (const mode of ['鼠标', '触控']) {
    await expect.element(change).toHaveAccessibleDescription(mode)
    await change.click()
  }
})

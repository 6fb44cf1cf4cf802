/*
 * Renders the cloud views in a browser with a fake instance whose orders stay open until the test
 * calls end. That lets a test unmount the view before or after the failure and check where it is
 * told: in the view, or as a late word that starts with "云 Nimbra: ".
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { Store } from '#shared/Store.ts'
import type { CloudInstance } from './CloudInstance.ts'
import { CloudNotice } from './CloudNotice.tsx'
import { CloudState } from './CloudState.tsx'

// The queries below look for the Chinese texts.
setLocale('zh')

const halted = { reason: 'start-failed' }
const restart = { workspaceId: 'w', baseline: 1, since: 0 }

/** Its orders fail when `end` is called. */
class Instance extends Store<object> {
  end = () => {}

  /**
   * Changes the store before it resolves, since useCloudOrders reads the snapshot right after the
   * wait. The promise resolves even for a failure; the failure is told through the state alone.
   */
  #fail = (failure: object) =>
    new Promise<void>((resolve) => {
      this.end = () => {
        this.change(failure)
        resolve()
      }
    })

  claim = () => this.#fail({ workError: '云端很忙' })

  restart = () => {
    // Set at once, so the view shows the restart as running until end is called.
    this.change({ restart: { ...restart, phase: 'sending' } })
    return this.#fail({ restart: { ...restart, phase: 'failed', message: '机器离线' } })
  }
}

const open = (view: object) => {
  const instance = new Instance(view)
  return { instance, shown: instance as unknown as CloudInstance }
}

test('whoever has left is told that they get no assistant in the cloud', async () => {
  const { instance, shown } = open({ config: { claimsEnabled: true, claimStatus: 'open' } })
  const { unmount } = await render(<CloudState instance={shown} />)
  await page.getByRole('button', { name: '领取我的云 Nimbra' }).click()
  await unmount()
  instance.end()
  await expect.element(page.getByText('云 Nimbra: 云端很忙')).toBeVisible()
})

test('a restart that fails is told once: in the conversation, or to whoever has left it', async () => {
  for (const isLeft of [false, true]) {
    const { instance, shown } = open({ workspace: { state: 'error', halted } })
    const { unmount } = await render(<CloudNotice instance={shown} />)
    await page.getByRole('button', { name: '重启云 Nimbra' }).click()
    await expect.element(page.getByText('正在重启云 Nimbra…')).toBeVisible()
    if (isLeft) await unmount()
    instance.end()
    await expect.element(page.getByText('机器离线')).toBeVisible()
    // The bare message is visible either way; only the text with the prefix tells a late word from
    // the banner, so it is counted: once after leaving, else not at all.
    await vi.waitFor(() =>
      expect(page.getByText('云 Nimbra: 机器离线').elements()).toHaveLength(isLeft ? 1 : 0),
    )
    await unmount()
  }
})

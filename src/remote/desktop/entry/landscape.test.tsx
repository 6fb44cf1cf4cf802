/*
 * Runs useLandscape in a rendered button against a fake screen plugin. The fake notes which runs
 * hold the screen and how often it was acquired, and tell sends its listeners a new state. The
 * button shows what the hook answers, and a click reverses the wish. As leases are taken and
 * released asynchronously, the tests poll for them.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import type { MiniAppScreenPlugin, ScreenLeaseState } from '#platform/plugins/miniAppScreen.ts'
import { useLandscape } from './useLandscape.ts'

/**
 * Mocks are hoisted above the imports, so the object that the factory reads has to be hoisted too.
 * The plugin is looked up at each call, which lets beforeEach replace it.
 */
const native = vi.hoisted(() => ({ screen: undefined as MiniAppScreenPlugin | undefined }))
vi.mock('#platform/plugins/miniAppScreen.ts', () => ({ nativeMiniAppScreenPlugin: () => native.screen }))

/** A phone that folds, with its larger display in use. */
const unfolded: ScreenLeaseState = {
  supported: true,
  orientation: 'portrait',
  insets: { top: 0, right: 0, bottom: 0, left: 0 },
  viewport: { width: 669, height: 951 },
  duoDisplay: 'inner',
}

const held = new Set<string>()
const listeners = new Set<(state: ScreenLeaseState) => void>()
let acquired = 0

beforeEach(() => {
  held.clear()
  acquired = 0
  native.screen = {
    getState: async () => unfolded,
    acquire: async ({ runId }) => {
      held.add(runId)
      acquired++
      return { ...unfolded, runId }
    },
    release: async ({ runId }) => held.delete(runId),
    ping: async () => {},
    setHeaderChrome: async () => {},
    addListener: async (_, listener) => {
      listeners.add(listener)
      return { remove: async () => void listeners.delete(listener) }
    },
  }
})

const tell = (state: ScreenLeaseState) => {
  for (const listener of listeners) listener(state)
}

function Desktop() {
  const { screen, fullscreen, notice, setFullscreen } = useLandscape()
  return (
    <button type="button" onClick={() => setFullscreen(!fullscreen)}>
      {fullscreen ? 'fills' : 'stands'} {screen.displayRotation} {notice}
    </button>
  )
}

test('an unfolded phone shows the desktop lying, until it is folded', async () => {
  const screen = await render(<Desktop />)
  const desktop = screen.getByRole('button')
  // Nobody has clicked: the inner display fills by default, and 669 by 951 is higher than wide, so
  // the picture is turned by 90.
  await expect.element(desktop).toHaveTextContent('fills 90')
  await expect.poll(() => held.size).toBe(1)
  tell({ ...unfolded, duoDisplay: 'outer' })
  await expect.element(desktop).toHaveTextContent('stands 0')
  // Folding ends the fullscreen, and the effect's cleanup gives the lease back.
  await expect.poll(() => held.size).toBe(0)
  // On the outer display lying is no default, but an explicit wish still gets it.
  await desktop.click()
  await expect.poll(() => held.size).toBe(1)
  await screen.unmount()
  await expect.poll(() => held.size).toBe(0)
})

test('a phone that takes the screen back says so, and lies again when asked to', async () => {
  const screen = await render(<Desktop />)
  const desktop = screen.getByRole('button')
  await expect.poll(() => held.size).toBe(1)
  tell({ ...unfolded, runId: [...held][0]!, reason: 'screen-lease-lost' })
  await expect.element(desktop).toHaveTextContent('stands 0 横屏控制已结束，可重新开启。')
  await desktop.click()
  await expect.element(desktop).toHaveTextContent('fills 90')
  // The lost run isn't taken up again; the new wish acquires a second time.
  await expect.poll(() => acquired).toBe(2)
})

test('a wish that was given up and made again doesn’t fail with the first one', async () => {
  const { acquire } = native.screen!
  let refuse = (_: Error) => {}
  native.screen!.acquire = () => {
    // Only the first request hangs; the next one gets the working acquire.
    native.screen!.acquire = acquire
    return new Promise((_, reject) => (refuse = reject))
  }
  const screen = await render(<Desktop />)
  const desktop = screen.getByRole('button')
  await expect.element(desktop).toHaveTextContent('fills 90')
  await desktop.click()
  await expect.element(desktop).toHaveTextContent('stands 0')
  await desktop.click()
  await expect.poll(() => acquired).toBe(1)
  // The first run was cleaned up when its wish was given up, so its failure may no longer change
  // the wish.
  refuse(new Error('too late'))
  // That nothing happens can't be polled for, so a late change gets 50 ms to show itself.
  await new Promise((resolve) => setTimeout(resolve, 50))
  await expect.element(desktop).toHaveTextContent('fills 90')
})

/*
 * Checks on a played Android phone that the screen is taken for a run and given back, and that the
 * advice to turn the device depends on the pointer.
 */
import { expect, test, vi } from 'vitest'
import { webMiniAppScreen } from '#ui/screen/screenState.ts'
import { playPhone } from '../../../sandbox/shell/page/playPhone.ts'

const phone = playPhone('android')
/**
 * Imported after the phone is set up, because a static import would be evaluated before
 * `playPhone` runs.
 */
const { holdScreen, screenNote } = await import('./holdScreen.ts')

test('an app gets the screen until it ends, but only where it can do the phone no harm', async () => {
  const told: boolean[] = []
  const hold = (runId: string) => holdScreen('auto', runId, ({ supported }) => told.push(supported))
  const release = await hold('run-1')
  expect(told).toEqual([true])
  release()
  const called = () => phone.calls.map(({ method }) => method)
  await expect.poll(called).toContain('release')

  // `holdScreen` now fails before it makes an adapter, so the one 'acquire' counted below is still
  // that of `run-1`.
  phone.setOption('frames', 'together')
  await expect(hold('run-2')).rejects.toMatchObject({ code: 'unsafe_runtime' })
  expect(called().filter((method) => method === 'acquire')).toHaveLength(1)
})

test('only what is held in a hand is to be turned', () => {
  const isHeld = vi.spyOn(window, 'matchMedia')
  // Without support the answer hangs on the mocked pointer query alone: coarse gives the advice,
  // anything else gives none.
  const browser = { ...webMiniAppScreen(), supported: false }
  isHeld.mockReturnValue({ matches: true } as MediaQueryList)
  expect(screenNote(browser)).toContain('转动设备')
  isHeld.mockReturnValue({ matches: false } as MediaQueryList)
  expect(screenNote(browser)).toBeUndefined()
  isHeld.mockRestore()
})

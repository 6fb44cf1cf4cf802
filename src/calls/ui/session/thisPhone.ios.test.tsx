import { afterEach, expect, test, vi } from 'vitest'
import { playPhone } from '../../../../sandbox/shell/page/playPhone.ts'

const phone = playPhone('ios')
const { onAppActiveChange } = await import('#platform/appLifecycle.ts')
const { thisPhone } = await import('./thisPhone.ts')

afterEach(() => vi.restoreAllMocks())

test('the system’s question about the camera doesn’t hide a call, another app does', async () => {
  const hidden = vi.fn()
  const changed = vi.fn()
  const stop = thisPhone.onHidden(hidden)
  onAppActiveChange(changed)
  await vi.waitFor(() => {
    phone.emit('App', 'appStateChange', { isActive: false })
    expect(changed).toHaveBeenCalled()
  })
  expect(hidden).not.toHaveBeenCalled()

  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  document.dispatchEvent(new Event('visibilitychange'))
  expect(hidden).toHaveBeenCalledOnce()
  stop()
  document.dispatchEvent(new Event('visibilitychange'))
  expect(hidden).toHaveBeenCalledOnce()
})

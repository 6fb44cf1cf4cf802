import { expect, test, vi } from 'vitest'
import { playPhone } from '../../sandbox/shell/page/playPhone.ts'

const phone = playPhone('android')
const { onAppActiveChange } = await import('./appLifecycle.ts')

const show = (isActive: boolean) => phone.emit('App', 'appStateChange', { isActive })

test('whoever begins to follow the app hears its very next change', async () => {
  const first = vi.fn()
  onAppActiveChange(first)
  await vi.waitFor(() => {
    show(true)
    expect(first).toHaveBeenCalled()
  })

  const second = vi.fn()
  const stop = onAppActiveChange(second)
  show(false)
  expect(second.mock.calls).toEqual([[false]])
  stop()
  show(true)
  expect(second).toHaveBeenCalledOnce()
})

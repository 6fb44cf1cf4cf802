/*
 * Mounts the hook in a browser test and sends the window real `offline` and `online` events, to
 * see that both reach the controller and only the return reaches the `lineBack` listeners.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { lineBack } from '#shared/lineBack.ts'
import { useAppMachinery } from './useAppMachinery.ts'

function Session({ ctl }: { ctl: MultiNodeController }) {
  useAppMachinery(ctl, { status: 'connecting', isRenewing: false })
  return null
}

afterEach(() => {
  vi.restoreAllMocks()
})

test('the link hears at once that the phone has lost its network, and all that it is back', async () => {
  const ctl = new MultiNodeController()
  const reconnect = vi.spyOn(ctl, 'reconnect')
  const isOnline = vi.spyOn(navigator, 'onLine', 'get')
  const heard = vi.fn()
  lineBack.add(heard)
  await render(<Session ctl={ctl} />)
  for (const change of ['offline', 'online']) {
    // Set before the event goes out, because the hook asks for the network's state while it
    // handles the change.
    isOnline.mockReturnValue(change === 'online')
    window.dispatchEvent(new Event(change))
  }
  // One call for each change, with true for the network being down.
  expect(reconnect.mock.calls).toEqual([[true], [false]])
  expect(heard).toHaveBeenCalledTimes(1)
})

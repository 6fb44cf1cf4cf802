/*
 * Mounts the picker in a browser and checks what goes on after it has closed. The phone's position
 * and the relay's map are held back, so that the page can go away in the middle of either, and
 * `count` tells which requests were made all the same.
 */
import type { ComponentProps } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { closeWith, Opened, useOver } from '#ui/layers/Over.tsx'
import { LocationPicker } from './LocationPicker.tsx'

afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/** A phone that is found once `find` is called. */
function lostPhone() {
  // Does nothing until the picker has asked for a position, so a test has to wait for that call
  // first.
  let find = () => {}
  vi.spyOn(navigator.permissions, 'query').mockResolvedValue({ state: 'granted' } as PermissionStatus)
  vi.spyOn(navigator.geolocation, 'getCurrentPosition').mockImplementation((found) => {
    const coords = { latitude: 31, longitude: 121, accuracy: 5 }
    find = () => found({ coords, timestamp: Date.now() } as GeolocationPosition)
  })
  // A wrapper, since `find` itself is replaced later.
  return () => find()
}

test.each([
  ['still looks', false],
  ['has left', true],
])('where the phone is matters only while somebody %s', async (_, hasLeft) => {
  const find = lostPhone()
  const around = 'GET /app/im/geo/regeo'
  const { ctl, count } = testRelay('ye', { [around]: { address: '中山路 1 号', pois: [] } })
  const { unmount } = await render(
    <LocationPicker ctl={ctl} onPick={() => {}} onCancel={closeWith(() => {})} />,
  )
  await vi.waitFor(() => expect(navigator.geolocation.getCurrentPosition).toHaveBeenCalled())
  if (hasLeft) await unmount()
  find()
  // A request that must not come can't be waited for, so twenty turns of the event loop give it
  // time to show up.
  for (let turns = 0; turns < 20; turns++) await new Promise((resolve) => setTimeout(resolve))
  expect(count(around)).toBe(hasLeft ? 0 : 1)
})

function Chat(props: Pick<ComponentProps<typeof LocationPicker>, 'ctl' | 'onPick'>) {
  const placing = useOver(true)
  return <Opened over={placing}>{(_, close) => <LocationPicker {...props} onCancel={close} />}</Opened>
}

// 取消 stops the picker before closing, while Back only closes the page, which lets the sending
// finish.
test.each([
  ['Back', 1],
  ['取消', 0],
])('%s while a place is being sent leaves %i to send', async (way, sent) => {
  const find = lostPhone()
  // The reply is never released, so after Back the place has to go out without its map.
  const { reply } = heldReply<object>()
  const { ctl, count } = testRelay('ye', {
    'GET /app/im/geo/regeo': { address: '中山路 1 号', pois: [] },
    'GET /app/im/geo/static': () => reply,
  })
  const onPick = vi.fn()
  const page = await render(<Chat ctl={ctl} onPick={onPick} />)
  await vi.waitFor(() => expect(navigator.geolocation.getCurrentPosition).toHaveBeenCalled())
  find()
  await page.getByRole('button', { name: '发送' }).click()
  await vi.waitFor(() => expect(count('GET /app/im/geo/static')).toBe(1))
  if (way === 'Back') dispatchBack()
  else await page.getByRole('button', { name: way }).click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  for (let turns = 0; turns < 20; turns++) await new Promise((resolve) => setTimeout(resolve))
  expect(onPick).toHaveBeenCalledTimes(sent)
})

import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { testRelay } from '#relay/testRelay.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { LocationPicker } from './LocationPicker.tsx'

afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test.each([
  ['still looks', false],
  ['has left', true],
])('where the phone is matters only while somebody %s', async (_, hasLeft) => {
  let find = () => {}
  vi.spyOn(navigator.permissions, 'query').mockResolvedValue({ state: 'granted' } as PermissionStatus)
  vi.spyOn(navigator.geolocation, 'getCurrentPosition').mockImplementation((found) => {
    const coords = { latitude: 31, longitude: 121, accuracy: 5 }
    find = () => found({ coords, timestamp: Date.now() } as GeolocationPosition)
  })
  const around = 'GET /app/im/geo/regeo'
  const { ctl, count } = testRelay('ye', { [around]: { address: '中山路 1 号', pois: [] } })
  const { unmount } = await render(
    <LocationPicker ctl={ctl} onPick={() => {}} onCancel={closeWith(() => {})} />,
  )
  await vi.waitFor(() => expect(navigator.geolocation.getCurrentPosition).toHaveBeenCalled())
  if (hasLeft) await unmount()
  find()
  for (let turns = 0; turns < 20; turns++) await new Promise((resolve) => setTimeout(resolve))
  expect(count(around)).toBe(hasLeft ? 0 : 1)
})

/*
 * Shares a sample photo through a mocked share sheet and looks for its location data in what was
 * handed over.
 */
import { expect, test, vi } from 'vitest'
import sunset from '#files/place/samples/sunset.jpg?url'
import { sharePicture } from './keepPicture.ts'

test('other apps don’t learn where a picture was taken', async () => {
  const share = vi.fn(async (_: ShareData) => {})
  Object.assign(navigator, { canShare: () => true, share })
  await sharePicture({ src: sunset, mediaType: 'image/jpeg' })
  const original = await (await fetch(sunset)).text()
  const shared = await share.mock.calls[0]![0].files![0]!.text()
  // The original must contain the mark, or its absence afterwards would prove nothing.
  expect([original, shared].map((text) => text.includes('GPS'))).toEqual([true, false])
})

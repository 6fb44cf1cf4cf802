/*
 * Checks how long a `RecentPhoto` holds on to a photo and who releases it, with a finder that
 * answers at once and a clock moved by hand. The helper hands out the store together with the
 * `release` spy, so each test can count releases after opening, closing, taking or waiting.
 */
import { expect, test, vi } from 'vitest'
import type { RecentPhotoOffer } from '#media/capture/recentPhoto.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { RecentPhoto } from './RecentPhoto.ts'

function tray() {
  const release = vi.fn()
  const offer = { key: 'a', item: { release } } as unknown as RecentPhotoOffer
  const clock = new ManualClock()
  const recent = new RecentPhoto(async () => offer, clock)
  return { recent, release, clock, offer }
}

test('a photo is offered for eight seconds', async () => {
  const { recent, release, clock, offer } = tray()
  recent.open()
  await clock.advance(7999)
  expect(recent.snapshot().offer).toBe(offer)
  await clock.advance(1)
  expect(recent.snapshot().offer).toBeUndefined()
  expect(release).toHaveBeenCalledOnce()
})

test('one that is found when the tray has closed is let go', async () => {
  const { recent, release, clock } = tray()
  // The second call closes the tray before the finder's promise settles, so the photo goes
  // straight to `release` without being offered.
  recent.open()()
  await clock.advance(0)
  expect([recent.snapshot().offer, release.mock.calls.length]).toEqual([undefined, 1])
})

test('whoever takes it keeps it', async () => {
  const { recent, release, clock, offer } = tray()
  const close = recent.open()
  await clock.advance(0)
  expect(recent.take()).toBe(offer.item)
  close()
  // Closing drops whatever is still offered; `take` has already emptied that and stopped the
  // timer.
  expect([release.mock.calls.length, clock.pending]).toEqual([0, 0])
})

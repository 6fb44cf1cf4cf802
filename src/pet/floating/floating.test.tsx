/*
 * Renders the floating pet and its sprite in a real browser. The first test checks that the pet
 * leaves the page while a button to be kept free lies over its place. The second steps through a
 * sprite's poses on a fake clock, reading the row and the place of the strip from its styles.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { keepFree } from '#ui/keptFree.ts'
import { PetStore } from '../PetStore.ts'
import { builtinPetImages } from '../pets.ts'
import { FloatingPet } from './FloatingPet.tsx'
import { PetSprite } from './PetSprite.tsx'

afterEach(() => {
  vi.useRealTimers()
})

const button = (top: number) => (
  <button key="button" type="button" ref={keepFree} style={{ position: 'fixed', inset: `${top}px 0 auto` }}>
    Allow
  </button>
)

test('the pet gives way to a button that must be kept free, and comes back when that has moved', async () => {
  const store = new PetStore('account:1', memoryKeyValue())
  const indicators = { count: 0, bubble: false }
  const floating = (
    <FloatingPet
      key="pet"
      ctl={new MultiNodeController()}
      store={store}
      indicators={indicators}
      onSettings={() => {}}
    />
  )
  const screen = await render([floating])
  const pet = page.getByRole('button', { name: /^桌宠/ })
  await expect.element(pet).toBeVisible()
  // Measured while the pet still shows, since it is gone once the button has come. The button
  // spans the whole width, so 10 px below this top it overlaps the pet.
  const { top } = pet.element().getBoundingClientRect()
  await screen.rerender([floating, button(top + 10)])
  await expect.element(pet).not.toBeInTheDocument()
  // Wherever something else on the page has moved it.
  page.getByText('Allow').element().setAttribute('style', 'position: fixed; top: 0')
  await expect.element(pet).toBeVisible()
})

test('a tap’s animation plays once, then it idles for good; between two poses nothing is drawn', async () => {
  // Must come before the render, or the sprite would set its first timer on the real clock.
  vi.useFakeTimers()
  const { small } = builtinPetImages('capybara')
  const screen = await render(<PetSprite url={small} animation="jumping" once />)
  const strip = screen.container.querySelector<HTMLElement>('[style*="background-image"]')!
  const row = () => Math.round(Number.parseFloat(strip.style.backgroundPositionY))
  const place = () => getComputedStyle(strip).transform
  /** Each look comes a little later. */
  const later =
    <Seen,>(look: () => Seen) =>
    () => {
      vi.advanceTimersByTime(100)
      return look()
    }
  // Row 4 at a width of 56: 56 × 208 / 192 is about 60.67 high, and four of those round to 243.
  expect(row()).toBe(-243)
  const first = place()
  await expect.poll(later(place)).not.toBe(first)
  await expect.poll(later(row)).toBe(0)

  const idle = place()
  await expect.poll(later(place)).not.toBe(idle)
  expect(document.getAnimations()).toEqual([])
})

import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { keepFree } from '#ui/keptFree.ts'
import { builtinPetImages } from '../pets.ts'
import { PetSprite } from './PetSprite.tsx'
import { useInTheWay } from './useInTheWay.ts'

function Pet() {
  return <p>{useInTheWay({ x: 300, y: 500, width: 56, height: 61 }) ? 'in the way' : 'alone'}</p>
}

const button = (top: number) => (
  <button
    key="button"
    type="button"
    ref={keepFree}
    style={{ position: 'fixed', left: 200, top, width: 120, height: 44 }}
  >
    Allow
  </button>
)

test('the pet is in the way as long as a button that must be kept free lies beneath it', async () => {
  const screen = await render(<Pet />)
  await expect.element(screen.getByText('alone')).toBeVisible()
  await screen.rerender([<Pet key="pet" />, button(470)])
  await expect.element(screen.getByText('in the way')).toBeVisible()
  // Wherever something else on the page has moved it.
  screen.getByRole('button').element().setAttribute('style', 'position: fixed; left: 200px; top: 570px')
  await expect.element(screen.getByText('alone')).toBeVisible()
})

test('the frames go on without the page: once for a tap, then idle for good', async () => {
  const { small } = builtinPetImages('capybara')
  const screen = await render(<PetSprite url={small} animation="jumping" once />)
  const strip = screen.container.querySelector<HTMLElement>('[style*="background-image"]')!
  const row = () => Math.round(Number.parseFloat(strip.style.backgroundPositionY))
  const [jump] = strip.getAnimations()
  expect([row(), jump!.effect!.getTiming().iterations]).toEqual([-243, 1])
  jump!.finish()
  await vi.waitFor(() => expect(row()).toBe(0))

  const changed = vi.fn()
  new MutationObserver(changed).observe(screen.container, { attributes: true, subtree: true })
  const place = () => getComputedStyle(strip).transform
  const first = place()
  await vi.waitFor(() => expect(place()).not.toBe(first))
  expect(changed).not.toHaveBeenCalled()
})

import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { keepFree } from '#ui/keptFree.ts'
import { PetStore } from '../PetStore.ts'
import { builtinPetImages } from '../pets.ts'
import { FloatingPet } from './FloatingPet.tsx'
import { PetSprite } from './PetSprite.tsx'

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
  const { top } = pet.element().getBoundingClientRect()
  await screen.rerender([floating, button(top + 10)])
  await expect.element(pet).not.toBeInTheDocument()
  // Wherever something else on the page has moved it.
  page.getByText('Allow').element().setAttribute('style', 'position: fixed; top: 0')
  await expect.element(pet).toBeVisible()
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

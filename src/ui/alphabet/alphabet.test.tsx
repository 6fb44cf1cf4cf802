/*
 * Tests the reckoning from a fraction to a letter by itself, then the bar in a browser, once with
 * pointer events and once with clicks. All share four letters of which the list has two, so each
 * test also meets letters that must not jump.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { AlphabetIndexBar } from './AlphabetIndexBar.tsx'
import { indexKeyAtFraction } from './indexKeyAtFraction.ts'

const keys = ['A', 'B', 'C', '#']
const present = new Set(['A', 'C'])

test('beyond its ends the bar gives its first and last letter', () => {
  const at = (fraction: number) => indexKeyAtFraction(keys, present, fraction)
  // Four letters: 0.3 × 4 = 1.2 gives index 1, B. The outer two would give -4 and 8 and are held
  // to 0 and 3.
  expect([-1, 0.3, 2].map((fraction) => at(fraction)?.key)).toEqual(['A', 'B', '#'])
  expect([at(0.3)?.jump, at(0.6)?.jump]).toEqual([false, true])
  // No place can be told from NaN, nor any letter from an empty bar.
  expect([at(Number.NaN), indexKeyAtFraction([], present, 0)]).toEqual([undefined, undefined])
})

test('a finger that slides along jumps once to each letter that the list has', async () => {
  const jump = vi.fn()
  const page = await render(
    <div style={{ height: 400 }}>
      <AlphabetIndexBar keys={keys} present={present} onJump={jump} />
    </div>,
  )
  const bar = page.getByRole('group', { name: '按首字母快速跳转' }).element()
  const { top } = bar.getBoundingClientRect()
  // Each letter takes 100 of the 400 pixels, so 50 and 60 are A, 150 is B and 250 is C.
  const slide = (type: string, y: number) =>
    bar.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: 3, clientY: top + y }))
  // No finger is down yet, so this must not jump. The same goes for the move after the release.
  slide('pointermove', 250)
  slide('pointerdown', 50)
  slide('pointermove', 60)
  slide('pointermove', 150)
  await expect.element(page.getByRole('button', { name: '跳到 B' })).toHaveAttribute('aria-current', 'true')
  slide('pointermove', 250)
  slide('pointerup', 250)
  slide('pointermove', 50)
  expect(jump.mock.calls).toEqual([['A'], ['C']])
  await expect.poll(() => bar.querySelector('[aria-current]')).toBeNull()
})

test('with a keyboard or a screen reader a letter is a button', async () => {
  const jump = vi.fn()
  const page = await render(<AlphabetIndexBar keys={keys} present={present} onJump={jump} />)
  // A click made this way has a `detail` of 0, like one from a keyboard. The bar ignores others,
  // for the finger has jumped by then.
  const press = (name: string) =>
    page
      .getByRole('button', { name })
      .element()
      .dispatchEvent(new MouseEvent('click', { bubbles: true }))
  press('跳到 C')
  // The button for '#', which isn't in the list: it can be pressed, but nothing follows.
  press('跳到 其他')
  expect(jump.mock.calls).toEqual([['C']])
})

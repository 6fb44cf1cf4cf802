/*
 * Renders ImageStack in a real browser and leafs through it with synthetic pointer events, since a
 * drag needs several timed moves. The tests read the outcome from the position text, the number of
 * card buttons and the calls to shared mocks. Those mocks are cleared before each test, so the
 * counts start from zero.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { ImageStack } from './ImageStack.tsx'

setLocale('zh')

/**
 * An inline picture that is both known and loaded, so no test waits for the network.
 */
const dot = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'
const pictures = (count: number) =>
  Array.from({ length: count }, (_, n) => ({
    picture: { key: String(n), known: () => dot, load: async () => dot },
    name: `${n + 1}.jpg`,
  }))

const onOpen = vi.fn()
const press = { start: vi.fn(), cancel: vi.fn() }
beforeEach(() => void vi.clearAllMocks())

const deck = page.getByRole('group')
const pass = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
const show = (count: number) =>
  render(<ImageStack items={pictures(count)} onOpen={onOpen} onExpand={() => {}} press={press} />)

/**
 * Presses at 100, 100, moves in five equal steps and lets go at the last point: a dx of -60 goes
 * by 12 px a step and ends at 40.
 */
async function drag(dx: number, dy = 0) {
  const card = deck.element().querySelector('button')!
  const tell = (type: string, part: number) =>
    card.dispatchEvent(
      new PointerEvent(type, {
        bubbles: true,
        pointerId: 1,
        clientX: 100 + dx * part,
        clientY: 100 + dy * part,
      }),
    )
  tell('pointerdown', 0)
  for (let step = 1; step <= 5; step++) {
    // The pauses spread the moves over time; without them the whole drag would happen at once and
    // have no sensible speed.
    await pass(16)
    tell('pointermove', step / 5)
  }
  tell('pointerup', 1)
}

// The synthetic pointer can't be captured.
Element.prototype.setPointerCapture = () => {}

test('a swipe brings the next picture and a tap opens the one on top', async () => {
  await show(5)
  await expect.element(deck).toHaveAccessibleName('5 张图片')
  await drag(-60)
  // At once, while the first picture is still on its way out.
  expect(deck.element()).toHaveTextContent('2/5')
  // Three cards make the pile at rest; the fourth is the one on its way out.
  expect(deck.element().querySelectorAll('button')).toHaveLength(4)
  // The click is dispatched directly, because it has to land while the deck still moves, when it
  // must open nothing.
  deck
    .getByRole('button', { name: '2.jpg' })
    .element()
    .dispatchEvent(new MouseEvent('click', { bubbles: true }))
  expect(onOpen).not.toHaveBeenCalled()
  await vi.waitFor(() => expect(deck.element().querySelectorAll('button')).toHaveLength(3))
  // Two steps back from the second picture pass the first and wrap round to the fifth.
  await drag(60)
  await drag(60)
  await expect.element(deck.getByText('5/5')).toBeVisible()
  // Gives the deck time to come to rest, as a click during the movement doesn't open.
  await pass(300)
  await deck.getByRole('button', { name: '5.jpg' }).click()
  expect(onOpen.mock.calls).toEqual([[4]])
})

test('a finger that scrolls the thread leaves the deck alone and ends the long press', async () => {
  await show(3)
  // Far more down than sideways, so it is a scroll and the first picture stays on top.
  await drag(5, 90)
  expect(press.start.mock.calls.map(([index]) => index)).toEqual([0])
  expect(press.cancel).toHaveBeenCalled()
  await expect.element(deck.getByText('1/3')).toBeVisible()
})

test('what failed to be sent is told before what is still on its way', async () => {
  const sending = { items: pictures(5), sendingCount: 2, onOpen, onExpand: () => {} }
  const { rerender } = await render(<ImageStack {...sending} />)
  await expect.element(deck.getByText('上传中 3/5')).toBeVisible()
  // Two are still being sent here, yet the failure takes the place of the progress.
  await rerender(<ImageStack {...sending} failedCount={1} />)
  await expect.element(deck.getByText('1 张发送失败')).toBeVisible()
})

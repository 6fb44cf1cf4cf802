import { flushSync } from 'react-dom'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { LongText } from './LongText.tsx'

const tr = (text: string) => text
const story = '一行文字\n'.repeat(200)
const toggle = page.getByRole('button')
const content = () => document.getElementById(toggle.element().getAttribute('aria-controls')!)!

test('a short text stands alone, drawn as its caller wants', async () => {
  const { container } = await render(
    <LongText text="**短**" tr={tr}>
      <b>短</b>
    </LongText>,
  )
  expect(container.innerHTML).toBe('<b>短</b>')
})

test('the toggle unfolds the message without pressing what holds it', async () => {
  const held = vi.fn()
  await render(
    // biome-ignore lint/a11y: stands for a message with gestures of its own.
    <div onClick={held} onPointerDown={held} onTouchStart={held}>
      <LongText text={story} tr={tr} />
    </div>,
  )
  const before = content().offsetHeight
  expect(before).toBeLessThan(110)
  await expect.element(toggle).toHaveAttribute('aria-expanded', 'false')
  await toggle.click()
  await expect.element(toggle).toHaveTextContent('收起')
  await expect.poll(() => content().offsetHeight).toBe(content().scrollHeight)
  expect(content().offsetHeight).toBeGreaterThan(4000)
  expect(held).not.toHaveBeenCalled()
})

test.each([
  ['brings its message back into view', false, true],
  ['leaves the scrolling to a finger that took over', true, false],
])('collapsing %s', async (_, touched, inView) => {
  await render(
    <div data-testid="list" style={{ height: 600, overflow: 'auto', overflowAnchor: 'none' }}>
      <LongText text={story} tr={tr} />
      <div style={{ height: 3000 }} />
    </div>,
  )
  const list = page.getByTestId('list').element()
  await toggle.click()
  await expect.poll(() => content().getAnimations().length).toBe(0)
  toggle.element().scrollIntoView({ block: 'center' })
  // At once: when a real click returns, everything may be over.
  flushSync(() => (toggle.element() as HTMLElement).click())
  if (touched) window.dispatchEvent(new Event('touchstart'))
  await expect.poll(() => content().offsetHeight).toBeLessThan(110)
  await expect.poll(() => content().getAnimations().length).toBe(0)
  const { top } = content().getBoundingClientRect()
  expect(top >= list.getBoundingClientRect().top).toBe(inView)
})

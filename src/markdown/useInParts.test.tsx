/*
 * Draws a long text through useInParts in a browser and waits until all its parts have arrived.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { useInParts } from './useInParts.ts'

const Text = ({ text }: { text: string }) => <p>{useInParts(text)}</p>

test('more of a long text comes at once, however long somebody has read what was there', async () => {
  const long = 'a'.repeat(50_000)
  const { container, rerender } = await render(<Text text={long} />)
  const shown = () => container.textContent?.length
  await expect.poll(shown).toBe(long.length)
  // Bound before the spy is set, or the mock would call itself.
  const now = performance.now.bind(performance)
  // The clock jumps by an hour. Had the hook kept its start time from the first text, it would
  // take that hour for drawing time and wait as long again.
  vi.spyOn(performance, 'now').mockImplementation(() => now() + 3_600_000)
  await rerender(<Text text={long + long} />)
  await expect.poll(shown).toBe(2 * long.length)
})

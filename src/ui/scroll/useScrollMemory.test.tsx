/*
 * Runs the hook in a real page, where local storage carries the place from one mounting of the
 * list to the next.
 */
import { useRef } from 'react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { useScrollMemory } from './useScrollMemory.ts'

// A place left by another test would otherwise decide where the list opens.
beforeEach(() => localStorage.clear())
afterEach(() => localStorage.clear())

function List() {
  const scroller = useRef<HTMLUListElement>(null)
  const { onScroll } = useScrollMemory(scroller, true, 'place')
  return (
    <ul ref={scroller} style={{ height: 100, overflow: 'auto' }} onScroll={onScroll}>
      <li style={{ height: 1000 }} />
    </ul>
  )
}

test('a list opens where it was left, also when that was its top', async () => {
  const open = async () => {
    const screen = await render(<List />)
    return { list: screen.getByRole('list').element(), close: screen.unmount }
  }
  const first = await open()
  first.list.scrollTop = 300
  // The scroll event and the delayed save both come later, so the test has to wait for the entry.
  await expect.poll(() => localStorage.getItem('place')).toBe('300')
  await first.close()

  const second = await open()
  expect(second.list.scrollTop).toBe(300)
  second.list.scrollTop = 0
  // The top is stored by removing the entry, so the third opening finds nothing to restore.
  await expect.poll(() => localStorage.getItem('place')).toBeNull()
  await second.close()
  expect((await open()).list.scrollTop).toBe(0)
})

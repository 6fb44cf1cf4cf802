/*
 * Checks how useStore behaves inside a pane that is hidden and shown again. A counter store
 * changes while a mock notes each drawing, so the tests can tell a skipped drawing from a late one
 * and see whether the store was already followed at that moment.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { Store } from '#shared/Store.ts'
import { KeepAlivePane } from './panes/KeepAlivePane.tsx'
import { useStore } from './useStore.ts'

class Counter extends Store<{ count: number }> {
  isHeard = false

  protected override whileHeard() {
    this.isHeard = true
    return () => {
      this.isHeard = false
    }
  }

  count() {
    this.change({ count: this.snapshot().count + 1 })
  }
}

/**
 * Shared by both tests, hence cleared before the part that counts.
 */
const drawn = vi.fn()

function Count({ counter }: { counter: Counter }) {
  const { count } = useStore(counter)
  drawn(count, counter.isHeard)
  return <output>{count}</output>
}

/**
 * The element is made once and handed over again each time. React can then skip Count when only
 * the pane is drawn, and a call of the mock points to the store or a context.
 */
function pane(counter: Counter) {
  const count = <Count counter={counter} />
  return (active: boolean) => (
    <KeepAlivePane active={active} motion="none">
      {count}
    </KeepAlivePane>
  )
}

test('what changes out of sight is drawn once when it is shown again, and only then followed', async () => {
  const counter = new Counter({ count: 0 })
  const show = pane(counter)
  const screen = await render(show(true))
  counter.count()
  await expect.element(screen.getByRole('status')).toHaveTextContent('1')

  await screen.rerender(show(false))
  drawn.mockClear()
  counter.count()
  counter.count()
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(drawn).not.toHaveBeenCalled()
  await screen.rerender(show(true))
  await expect.element(screen.getByRole('status')).toHaveTextContent('3')
  // One drawing for both steps, from 1 to 3. It still says false because a component subscribes
  // only after its drawing is committed.
  expect(drawn.mock.calls).toEqual([[3, false]])
  await vi.waitFor(() => expect(counter.isHeard).toBe(true))
  counter.count()
  await expect.element(screen.getByRole('status')).toHaveTextContent('4')
})

test('what has stayed the same is not drawn again by a visit elsewhere', async () => {
  const show = pane(new Counter({ count: 0 }))
  const screen = await render(show(true))
  drawn.mockClear()
  await screen.rerender(show(false))
  await screen.rerender(show(true))
  expect(drawn).not.toHaveBeenCalled()
})

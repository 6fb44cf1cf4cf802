import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { Store } from '#shared/Store.ts'
import { KeepAlivePane } from './panes/KeepAlivePane.tsx'
import { useStore } from './useStore.ts'

class Counter extends Store<{ count: number }> {
  count() {
    this.change({ count: this.snapshot().count + 1 })
  }
}

const drawn = vi.fn()

function Count({ counter }: { counter: Counter }) {
  const { count } = useStore(counter)
  drawn(count)
  return <output>{count}</output>
}

test('what changes out of sight is drawn once, when it is shown again', async () => {
  const counter = new Counter({ count: 0 })
  const pane = (active: boolean) => (
    <KeepAlivePane active={active} motion="none">
      <Count counter={counter} />
    </KeepAlivePane>
  )
  const screen = await render(pane(true))
  counter.count()
  await expect.element(screen.getByRole('status')).toHaveTextContent('1')

  await screen.rerender(pane(false))
  drawn.mockClear()
  counter.count()
  counter.count()
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(drawn).not.toHaveBeenCalled()
  await screen.rerender(pane(true))
  await expect.element(screen.getByRole('status')).toHaveTextContent('3')
})

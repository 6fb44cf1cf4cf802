/*
 * Draws small components that read a controller through `useController` and checks that they
 * follow it without needless redraws. The controller is a plain object, so a new `model` goes
 * unnoticed until `changes.tell()`.
 */
import { Profiler } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { Changes } from './changes.ts'
import { useController } from './useController.ts'

const controller = () => ({ changes: new Changes(), model: 'sol', modelOf: (): string => ctl.model })
let ctl: ReturnType<typeof controller>

const Model = () => <output>{useController(ctl, ({ modelOf }) => modelOf())}</output>
const Length = () => <output>{useController(ctl, ({ model }) => model.length)}</output>
/**
 * Returns a new object at each read, which would look like a change each time if the hook didn't
 * keep the last one.
 */
const Fresh = () => <output>{useController(ctl, ({ model }) => ({ model })).model}</output>

beforeEach(() => {
  ctl = controller()
})

test.each([
  ['what the controller answers', Model],
  ['what is put together anew each time', Fresh],
])('a component follows %s', async (_, Follower) => {
  const screen = await render(<Follower />)
  ctl.model = 'terra'
  ctl.changes.tell()
  await expect.element(screen.getByRole('status')).toHaveTextContent('terra')
})

test('it is drawn again only when that has changed', async () => {
  const drawn = vi.fn()
  const screen = await render(
    <Profiler id="length" onRender={drawn}>
      <Length />
    </Profiler>,
  )
  const before = drawn.mock.calls.length
  // `eos` is as long as `sol`, so two of the tells change nothing for `Length`; `terra` has five
  // letters and accounts for the single redraw.
  ctl.model = 'eos'
  ctl.changes.tell()
  ctl.changes.tell()
  ctl.model = 'terra'
  ctl.changes.tell()
  await expect.element(screen.getByRole('status')).toHaveTextContent('5')
  ctl.changes.tell()
  // Gives a needless redraw the time to happen before the count.
  await new Promise(requestAnimationFrame)
  expect(drawn).toHaveBeenCalledTimes(before + 1)
})

/*
 * Checks that EndAction swallows a press just after the list changes and takes presses again a
 * little later. The steps build on each other: one press counts, the list shifts, one is ignored,
 * the next counts.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { Store } from '#shared/Store.ts'
import type { WorkView } from './AssistantWork.ts'
import { EndAction } from './EndAction.tsx'
import { readTasks } from './readWork.ts'

class Work extends Store<WorkView> {
  list(...ids: string[]) {
    this.change({ tasks: readTasks(ids.map((id) => ({ id, status: 'running' }))) })
  }
}

test('a task that has just moved up isn’t cancelled in the place of the one that ended', async () => {
  const work = new Work({
    tasks: [],
    details: new Map(),
    services: [],
    monitors: [],
    isUnreadable: false,
    isUnanswered: false,
    isAway: false,
  })
  work.list('first', 'second')
  const cancel = vi.fn()
  const { getByRole } = await render(
    <EndAction work={work}>
      <button type="button" onClick={cancel}>
        Cancel
      </button>
    </EndAction>,
  )
  const button = getByRole('button')
  // Clicks the element directly, at once, so that the press falls within the time in which it
  // should be ignored.
  const press = () => (button.element() as HTMLElement).click()
  await expect.poll(() => button.element().closest('[aria-disabled]')).toBeNull()
  press()
  expect(cancel).toHaveBeenCalledOnce()

  // With the first task gone the second moves up, which changes the order that EndAction compares.
  work.list('second')
  await expect.poll(() => button.element().closest('[aria-disabled]')).not.toBeNull()
  press()
  expect(cancel).toHaveBeenCalledOnce()
  await expect.poll(() => button.element().closest('[aria-disabled]')).toBeNull()
  press()
  expect(cancel).toHaveBeenCalledTimes(2)
})

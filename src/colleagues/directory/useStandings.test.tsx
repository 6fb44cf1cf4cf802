/*
 * Drives useStandings through a small list and reads the order of the names from the page. The
 * steps build on each other: each rerender changes the rows or the visibility, and the standings
 * of the first list are what the second one starts from. Only the end of a visit may let new times
 * and presences move anybody.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { normalizeColleague } from '#people/roster/colleague.ts'
import type { HostPresence } from '#people/roster/hostPresence.ts'
import { clearImAux } from '#shared/im/auxStore.ts'
import { type DirectoryRow, directorySections } from './sections.ts'
import { useStandings } from './useStandings.ts'

const row = (id: string, activeAt: number, presence: HostPresence = 'online'): DirectoryRow => ({
  colleague: normalizeColleague({ id, name: id }),
  place: 'Mac',
  presence,
  activeAt,
  line: '',
})

function List({ isInSight = true, rows }: { isInSight?: boolean; rows: readonly DirectoryRow[] }) {
  const standingOf = useStandings(rows, isInSight, 'ann')
  const [section] = directorySections(rows, [], standingOf, (text) => text)
  return <p>{section?.rows.map(({ colleague }) => colleague.name).join(' ')}</p>
}

test('nobody changes places while the list is in sight, nor during a start that knows less than the last', async () => {
  // The hook reads kept standings when it mounts, so leftovers would decide the first order.
  clearImAux()
  const page = await render(<List rows={[]} />)
  const names = page.getByRole('paragraph')
  await page.rerender(<List rows={[row('mia', 10), row('leo', 20)]} />)
  await expect.element(names).toHaveTextContent('leo mia')

  // The frozen standings still say leo 20 and mia 10, though mia now has 50 and leo is offline.
  // new and kai have none yet, so they come last in the order of the rows.
  const later = [row('new', 90), row('mia', 50), row('leo', 20, 'offline'), row('kai', 0)]
  await page.rerender(<List rows={later} />)
  await expect.element(names).toHaveTextContent('leo mia new kai')
  await page.rerender(<List rows={later} isInSight={false} />)
  await page.rerender(<List rows={later} />)
  await expect.element(names).toHaveTextContent('new mia kai leo')
  // kai now has 99, but the visit that began with 0 goes on.
  await page.rerender(<List rows={[row('kai', 99), ...later.slice(0, 3)]} />)
  await expect.element(names).toHaveTextContent('new mia kai leo')
  const sight = vi.spyOn(document, 'visibilityState', 'get')
  // Hiding the page ends the visit without moving a row; the new order appears when it is visible
  // again.
  for (const state of ['hidden', 'visible'] as const) {
    sight.mockReturnValue(state)
    document.dispatchEvent(new Event('visibilitychange'))
    await expect.element(names).toHaveTextContent(state === 'hidden' ? 'new mia kai leo' : 'kai new mia leo')
  }
  sight.mockRestore()
  await page.unmount()

  // These rows have no times and unknown presence, so the order can come only from what the first
  // list kept: 99, 90 and 50, with leo away.
  const atStart = ['kai', 'leo', 'mia', 'new'].map((id) => row(id, 0, 'unknown'))
  const next = await render(<List rows={[]} />)
  await next.rerender(<List rows={atStart} />)
  await expect.element(next.getByRole('paragraph')).toHaveTextContent('kai new mia leo')
})

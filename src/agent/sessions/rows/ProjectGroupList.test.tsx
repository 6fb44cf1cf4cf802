/*
 * Runs the project list in a real browser, since what is drawn depends on measured heights and
 * scrolling. Two thousand sessions in two folders are grouped once and shared by the tests, and a
 * small wrapper holds the open state as a page would. The tests follow scrolling, tap against long
 * press, the change of day and the descriptions of the menu buttons.
 */
import { useRef, useState } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { row } from '../testCodeHost.ts'
import { ProjectGroupList } from './ProjectGroupList.tsx'
import { groupSessionsByProject } from './projectGroups.ts'
import { SessionCard } from './SessionCard.tsx'
import { readSessionRow } from './sessionListRow.ts'

/**
 * Even numbers go to /w/web and odd ones to /w/app, 1000 each. Session 0 comes first, so the web
 * group stands on top.
 */
const sessions = Array.from({ length: 2000 }, (_, at) => {
  const cwd = at % 2 ? '/w/app' : '/w/web'
  return readSessionRow(row(`s${at}`, at, { title: `No. ${at}`, cwd }))!
})
const groups = groupSessionsByProject(sessions, { pinnedGroups: new Map() })

const onOpen = vi.fn()
const onRename = vi.fn()

/**
 * Opening one group closes the other, because the new set holds at most the key that was toggled.
 */
function List() {
  const scroller = useRef<HTMLDivElement>(null)
  const [open, setOpen] = useState<ReadonlySet<string>>(new Set(['/w/web']))
  return (
    <div ref={scroller} data-testid="scroller" style={{ height: 700, overflow: 'auto' }}>
      <ProjectGroupList
        groups={groups}
        open={open}
        countsTruncated
        marks={new Map([['s1', 'done']])}
        scroller={scroller}
        groupActions={() => []}
        sessionActions={({ id }) => [{ label: '改名', onSelect: () => onRename(id) }]}
        onToggle={(key) => setOpen(new Set(open.has(key) ? [] : [key]))}
        onOpen={onOpen}
      />
    </div>
  )
}

/**
 * Counts session rows in the document; SessionCard sets the attribute on each.
 */
const drawn = () => document.querySelectorAll('[data-session]').length

test('of thousands of sessions those in sight are drawn, wherever one scrolls', async () => {
  await page.viewport(390, 844)
  const screen = await render(<List />)
  await expect.element(screen.getByText('No. 0', { exact: true })).toBeVisible()
  expect(drawn()).toBeLessThan(60)
  const scroller = screen.getByTestId('scroller').element()
  const height = scroller.scrollHeight
  expect(height).toBeGreaterThan(64 * 1000)
  // The open group holds the even numbers, so its place 500 is "No. 1000". The height must stay
  // the same afterwards, or the scrollbar would jump while rows are swapped.
  scroller.scrollTop = 64 * 500
  await expect.element(screen.getByText('No. 1000', { exact: true })).toBeVisible()
  expect([drawn() < 60, scroller.scrollHeight]).toEqual([true, height])

  scroller.scrollTop = height
  await screen.getByRole('button', { name: 'app · 1000+ 个对话 · 展开' }).click()
  await expect.element(screen.getByText('No. 1', { exact: true })).toBeVisible()
})

test('a tap opens a session, and a long press its menu instead', async () => {
  const screen = await render(<List />)
  // The space after the 2 keeps "No. 20" and its like from matching.
  const session = screen.getByRole('button', { name: /^No\. 2 / })
  await userEvent.click(session)
  expect(onOpen).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ id: 's2' }))
  // 600 ms is beyond the 480 ms of useRowMenu, so the menu opens. The click that ends the press
  // must not open the session: onOpen stays at one call.
  await userEvent.click(session, { delay: 600 })
  await screen.getByRole('menuitem', { name: '改名' }).click()
  expect([onRename.mock.calls, onOpen.mock.calls.length]).toEqual([[['s2']], 1])
})

test('yesterday’s sessions have their day, also in a list that was left open overnight', async () => {
  // Timers stay real, as rendering and the polling of expect.element need them.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  vi.setSystemTime(new Date(2026, 11, 24, 23, 50))
  const session = { ...sessions[0]!, updatedAt: Date.now() }
  const screen = await render(
    <SessionCard session={session} mark={undefined} isCurrent={false} actions={() => []} onOpen={onOpen} />,
  )
  await expect.element(screen.getByText('23:50')).toBeVisible()
  vi.setSystemTime(new Date(2026, 11, 25, 8))
  // Moving the clock fires nothing by itself. The card's props stay the same too, so the new label
  // has to come from the card's own useToday.
  document.dispatchEvent(new Event('visibilitychange'))
  await expect.element(screen.getByText('12/24')).toBeVisible()
})

test('each menu says to which project or session it belongs', async () => {
  const screen = await render(<List />)
  // The menu buttons of one kind share their name, hence the first; the description is what tells
  // them apart.
  const menu = (name: string) => screen.getByRole('button', { name }).first()
  await expect.element(menu('项目操作')).toHaveAccessibleDescription('web')
  await expect.element(menu('会话操作')).toHaveAccessibleDescription('No. 0')
})

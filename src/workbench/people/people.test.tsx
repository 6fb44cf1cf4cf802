/*
 * Renders the people panels in a real browser, since drawers, scrolling and beams depend on actual
 * layout. The tests feed the panels through `testPeople`, change what the relay tells, and wait
 * for the page to follow. Between them they cover the drawer and its way back, a beam that follows
 * its card, and what a colleague's activity shows to its owner and to others.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { navigationOf } from '../screen/Navigation.ts'
import { ColleagueActivityPanel } from './activity/ColleagueActivityPanel.tsx'
import { MembersPanel } from './MembersPanel.tsx'
import { testPeople } from './testPeople.ts'

setLocale('zh')

/**
 * b1 is at work because its id is told, c1 merely because it has background items.
 */
const atWork = {
  workingIds: ['b1'],
  summaries: [
    {
      id: 'c1',
      bgItems: [
        { id: 'a', kind: 'team', label: '核对备货', status: 'running', doneCount: 1, totalCount: 3 },
        { id: 'b', kind: 'process', label: '导出库存', status: 'pending' },
      ],
    },
  ],
}

test('the drawer tells who does what, and can’t be reached while it is closed', async () => {
  const { clock, relay, tell, workbench } = testPeople(atWork)
  const screen = await render(
    <div style={{ position: 'relative', height: 600 }}>
      <MembersPanel workbench={workbench} isWide={false} />
    </div>,
  )
  await clock.advance(0)
  const drawer = screen.getByRole('dialog', { name: '群成员' })
  // Queries by role pass over what is hidden from assistive technology, so the closed drawer must
  // not be found at all.
  expect(drawer.elements()).toEqual([])
  navigationOf(workbench).showMembers(true)
  // The texts run together: the title, 3 members, then "2 位协作中" for c1 and b1.
  await expect.element(drawer).toHaveTextContent('群成员32 位协作中')
  const tray = screen.getByRole('list', { name: 'c1 · 后台任务' })
  await expect.element(tray).toHaveTextContent('核对备货1/3导出库存排队中')
  await expect.element(screen.getByRole('button', { name: /b1.*执行中/ })).toBeVisible()
  // ann does no work here and must not be offered as a button.
  await expect.element(screen.getByRole('button', { name: /ann/ })).not.toBeInTheDocument()

  relay.told = {}
  await tell()
  await expect.element(tray).not.toBeInTheDocument()
  await userEvent.keyboard('{Escape}')
  await expect.element(drawer).not.toBeInTheDocument()
})

test('no drawer is left for Back when a column takes its place', async () => {
  const { workbench } = testPeople()
  const screen = await render(<MembersPanel workbench={workbench} isWide={false} />)
  navigationOf(workbench).showMembers(true)
  await screen.rerender(<MembersPanel workbench={workbench} isWide />)
  // Had the open drawer left an entry behind, going back would find something to close and return
  // true.
  expect(navigationOf(workbench).goBack()).toBe(false)
})

test('a beam joins a member at work to the card, and follows it', async () => {
  const { clock, workbench } = testPeople(atWork)
  const screen = await render(
    <div style={{ position: 'relative', display: 'flex', width: 800, height: 500 }}>
      <div style={{ width: 280 }}>
        <MembersPanel workbench={workbench} isWide />
      </div>
      <div data-testid="stage" style={{ flex: 1, overflow: 'auto' }}>
        <div data-card-id="r1" data-live-savers="b1" style={{ height: 100, margin: '200px 20px 900px' }} />
      </div>
    </div>,
  )
  await clock.advance(0)
  // The circle in the last group of the beam is its end at the card.
  const end = () => screen.container.querySelector('svg g[data-saver="b1"] g:last-child > circle')
  // The stage begins at 280 and the card's margin adds 20.
  await expect.poll(() => end()?.getAttribute('cx')).toBe('300')
  // The card starts at 200 and is 100 high. Half of that, 50, is less than the 54 at which beams
  // aim in taller cards, so the end lies at 250.
  expect(end()?.getAttribute('cy')).toBe('250')
  const stage = screen.getByTestId('stage').element()
  stage.scrollTop = 50
  await expect.poll(() => end()?.getAttribute('cy')).toBe('200')
  // The card now lies from -200 to -100, above all that shows, so its beam has to go. The large
  // margin below the card is what makes room to scroll this far.
  stage.scrollTop = 400
  await expect.poll(end).toBe(null)
})

test('whoever reads a colleague’s stream keeps it and their place when a request fails', async () => {
  const lines = Array.from({ length: 40 }, (_, at) => ({ kind: 'tool', id: `${at}`, name: `第 ${at} 步` }))
  const body = { inProgress: true, stream: lines }
  const { relay, tell, workbench } = testPeople({ owner: true, body })
  const screen = await render(<ColleagueActivityPanel workbench={workbench} id="c1" />)
  await screen.getByRole('button', { name: '展开本体实时详情' }).click()
  const stream = screen.getByRole('list', { name: '同事本体实时信息流' })
  await expect.element(stream).toBeVisible()
  const list = stream.element()
  // The stream opens at its end. Scroll positions may be fractions while heights are rounded,
  // hence the two pixels.
  expect(list.scrollTop + list.clientHeight).toBeGreaterThan(list.scrollHeight - 2)
  // Leaving the end stops the list from following, which is when the button to the latest line
  // appears.
  list.scrollTop = 100
  const latest = screen.getByRole('button', { name: '最新动态' })
  await expect.element(latest).toBeVisible()

  relay.problem = new Error('offline')
  await tell()
  await expect.element(screen.getByText('暂时无法读取活动')).toBeVisible()
  relay.problem = undefined
  relay.told = {
    owner: true,
    body: { ...body, stream: [...lines, { kind: 'text', text: '好了', live: true }] },
  }
  await tell()
  await expect.element(screen.getByText('正在实时输出回复…')).toBeVisible()
  // A line was added and the request before it had failed, yet the reader's place hasn't moved.
  expect(list.scrollTop).toBe(100)
  await latest.click()
  await expect.element(screen.getByText('好了')).toBeInViewport()
  // Back at the end there is nothing to jump to, so the button goes.
  await expect.element(latest).not.toBeInTheDocument()
})

test('a colleague of somebody else shows the group’s tasks, and nothing of its session', async () => {
  const tasks = [
    { id: 't', kind: 'workbench', label: '核对备货', status: 'running', steps: ['think', 'read'] },
  ]
  // The relay tells this although `owner` isn't set, so the test shows that the panel itself holds
  // it back.
  const body = { stream: [{ kind: 'text', text: '悄悄话' }], tools: ['私事'] }
  const { workbench } = testPeople({ tasks, body })
  const screen = await render(<ColleagueActivityPanel workbench={workbench} id="c1" />)
  await screen.getByRole('button', { name: '展开详情' }).click()
  await expect.element(screen.getByText('核对备货')).toBeVisible()
  // The steps are drawn as an image, so their names are found only in its label.
  await expect.element(screen.getByRole('img', { name: '思考 → 读取' })).toBeVisible()
  expect(screen.container.textContent).not.toMatch(/悄悄话|私事|同事本体/)
})

/*
 * Renders two active panes in a browser and checks that a child that throws in one leaves its
 * `below` content and the other pane visible. `cwd` starts as the number 5, so `split` throws
 * while `Sessions` renders.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { TabPane } from './TabPane.tsx'

let cwd: unknown = 5
const Sessions = () => <p>{(cwd as string).split('/').at(-1)}</p>

test('a tab that can not be drawn says so in its place, keeps the bar, and may be tried again', async () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  const screen = await render(
    <>
      <TabPane active below={<nav>tabs</nav>}>
        <Sessions />
      </TabPane>
      <TabPane active>
        <p>chats</p>
      </TabPane>
    </>,
  )
  await expect.element(screen.getByRole('alert')).toHaveTextContent('页面暂时无法显示')
  await expect.element(screen.getByText('tabs')).toBeVisible()
  await expect.element(screen.getByText('chats')).toBeVisible()
  // The cause must be gone before the retry, which renders the same children again.
  cwd = '/projects/app'
  await screen.getByRole('button', { name: '重试' }).click()
  await expect.element(screen.getByText('app', { exact: true })).toBeVisible()
  error.mockRestore()
})

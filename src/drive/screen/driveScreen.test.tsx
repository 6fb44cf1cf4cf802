import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { testRelay } from '#people/testRelay.ts'
import { keyValue } from '#platform/keyValue.ts'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Listeners } from '#shared/Listeners.ts'
import type { CloudScreenActions } from '../lists/CloudScreenActions.ts'
import { CloudDriveScreen } from './CloudDriveScreen.tsx'

afterEach(() => {
  vi.unstubAllGlobals()
  for (const key of keyValue.keys()) keyValue.remove(key)
})

const row = (id: string, more: object = {}) => ({ id, name: `${id}.md`, size: 1, ...more })

async function open(replies: Parameters<typeof testRelay>[1], conv?: string) {
  const relay = testRelay('Ann', replies)
  const pushes = new Listeners<[{ conv: string }]>()
  const more = { changes: new Changes(), onDrive: pushes.add }
  const ctl = Object.assign(relay.ctl, more) as unknown as MultiNodeController
  const bound = vi.fn<(actions: CloudScreenActions | null) => void>()
  const page = await render(
    <div style={{ height: '100vh' }}>
      <CloudDriveScreen ctl={ctl} {...(conv !== undefined && { conv })} bindActions={bound} />
    </div>,
  )
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  return { ...relay, bound, button, page, push: pushes.tell.bind(pushes) }
}

test('a plain member deletes only what they have added, whichever way', async () => {
  const files = [row('theirs', { addedBy: 'lin' }), row('mine', { addedBy: 'ANN' })]
  const folders = [{ id: 'd1', name: '路线', addedBy: 'lin' }]
  const { button, page, replies, push } = await open({ 'GET /app/drive/group/g1': { files, folders } }, 'g1')
  await expect.element(button(/^mine.md/)).toBeVisible()
  const removers = () => page.container.querySelectorAll('button[aria-hidden="true"]')
  expect(removers()).toHaveLength(1)
  await button(/^theirs.md/).click()
  await expect.element(button('转存到我的云盘')).toBeVisible()
  await expect.element(button('删除')).not.toBeInTheDocument()
  await button('关闭').click()
  await button('多选').click()
  await expect.element(page.getByRole('checkbox', { name: 'theirs.md' })).toBeDisabled()
  await expect.element(page.getByRole('checkbox', { name: 'mine.md' })).toBeEnabled()

  replies['GET /app/drive/group/g1'] = { files, folders, manage: true }
  push({ conv: 'g1' })
  await expect.element(page.getByRole('checkbox', { name: 'theirs.md' })).toBeEnabled()
})

test('the page around it creates and attaches while files are shown, not in the trash', async () => {
  const { bound, button, page } = await open({
    'GET /app/drive': { files: [row('plan')], trashCount: 2 },
    'GET /app/drive/trash': { files: [] },
  })
  await expect.element(button(/^plan.md/)).toBeVisible()
  await expect.element(button('更多')).toHaveAccessibleDescription('plan.md')
  bound.mock.lastCall?.[0]?.create()
  await expect.element(page.getByRole('dialog', { name: '新建' })).toBeVisible()
  await button('关闭').click()
  await button(/^回收站/).click()
  await expect.element(page.getByText('回收站是空的')).toBeVisible()
  expect(bound.mock.lastCall?.[0]).toBeNull()
  await button('回到云盘').click()
  await expect.element(button(/^plan.md/)).toBeVisible()
  expect(bound.mock.lastCall?.[0]).not.toBeNull()
})

test('a name that the relay refuses stays as it was typed', async () => {
  const { button, page, replies } = await open({
    'GET /app/drive': { files: [row('plan')] },
    'POST /app/drive/file/plan': 403,
  })
  await button(/^plan.md/).click()
  await button('重命名').click()
  const field = page.getByRole('textbox', { name: '新的文件名' })
  await expect.element(field).toHaveValue('plan.md')
  await field.fill('better.md')
  await button('确定').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('HTTP 403')
  await expect.element(field).toHaveValue('better.md')
  replies['POST /app/drive/file/plan'] = {}
  replies['GET /app/drive'] = { files: [{ ...row('plan'), name: 'better.md' }] }
  await button('确定').click()
  await expect.element(button(/^better.md/)).toBeVisible()
  await expect.element(field).not.toBeInTheDocument()
})
